// Answers a reading of the chat list only when the list has changed, so that a quiet list costs nothing.
import type { ChatListAnswer, ChatListOperations, ChatListReading } from '../../../shared/assistant/page-operations';
import { bounded, scrollerAround } from './chat-list';
import { scrollTo } from './history';

/** When the core has not asked for so long, it is gone, and the page need not be watched any more. */
const LAPSE_MS = 30_000;

type Waiter = { token: string; finish(isStopped: boolean): void };
type Watch = {
  gen: number;
  mo: MutationObserver | null;
  root: Element | null;
  waiters: Waiter[];
  lastCall: number;
  settle: number;
  flush: number | null;
};
/** Each call of a page function starts afresh: only a global lives as long as the document. */
const world = globalThis as { __hvInboxWatch?: Watch };

export type WatchedList = {
  root(): Element | null;
  rows(): HTMLElement[];
  /** Those whose change can change a reading. */
  attributes: string[];
  read(limit: number, gen: number): ChatListReading;
};

export function chatListOperations(list: WatchedList): ChatListOperations {
  return {
    chatList({ limit, wait }) {
      if (!wait || !(wait.ms > 0)) return list.read(limit, world.__hvInboxWatch?.gen ?? -1);
      world.__hvInboxWatch ??= { gen: 0, mo: null, root: null, waiters: [], lastCall: 0, settle: 60, flush: null };
      const watch = world.__hvInboxWatch;
      watch.lastCall = Date.now();
      watch.settle = bounded(wait.settleMs, 0, 500);
      const read = () => list.read(limit, watch.gen);
      const root = list.root();
      if (root === null) return read();
      if (watch.root !== root) observe(watch, root, list.attributes);
      if (watch.gen !== wait.gen) return read();
      return waitForChange(watch, bounded(wait.ms, 1, 25_000), wait.token ?? '').then((isStopped): ChatListAnswer => {
        if (isStopped) return { stopped: true };
        return wait.isKnown && watch.gen === wait.gen ? { unchanged: true } : read();
      });
    },

    scrollChatList({ topPx }) {
      const scroller = scrollerAround(list.rows()[0]);
      if (scroller) scrollTo(scroller, topPx);
      return { ok: scroller !== null };
    },

    chatListStop({ token }) {
      const watch = world.__hvInboxWatch;
      if (!watch) return { ok: true };
      for (const waiter of watch.waiters) if (token === undefined || waiter.token === token) waiter.finish(true);
      if (watch.waiters.length === 0) {
        disconnect(watch);
        clearTimeout(watch.flush ?? undefined);
        watch.flush = null;
      }
      return { ok: true };
    },
  };
}

const waitForChange = (watch: Watch, limitMs: number, token: string) =>
  new Promise<boolean>((resolve) => {
    const timer = setTimeout(finish, limitMs, false);
    function finish(isStopped: boolean) {
      clearTimeout(timer);
      watch.waiters = watch.waiters.filter((waiter) => waiter.finish !== finish);
      resolve(isStopped);
    }
    watch.waiters.push({ token, finish });
  });

function observe(watch: Watch, root: Element, attributeFilter: string[]) {
  if (watch.root !== null) watch.gen++; // the page has replaced its list, and nobody saw what changed with it
  disconnect(watch);
  watch.root = root;
  watch.mo = new MutationObserver(() => onMutation(watch));
  const contents = { subtree: true, childList: true, characterData: true };
  watch.mo.observe(root, { ...contents, attributeFilter });
  if (document.head) watch.mo.observe(document.head, contents); // the title counts the unread
  // A list that is taken out whole changes nothing inside itself.
  for (let around = root.parentNode; around; around = around.parentNode) watch.mo.observe(around, { childList: true });
}

function disconnect(watch: Watch) {
  watch.mo?.disconnect();
  watch.mo = null;
  watch.root = null;
}

function onMutation(watch: Watch) {
  watch.gen++;
  if (Date.now() - watch.lastCall > LAPSE_MS) {
    disconnect(watch);
    return;
  }
  watch.flush ??= window.setTimeout(() => {
    watch.flush = null;
    for (const waiter of watch.waiters) waiter.finish(false);
  }, watch.settle);
}
