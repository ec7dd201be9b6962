// Tells of new messages on the desktop. A burst in one conversation becomes a single summary that replaces the first.
import { attempt } from '../../../../shared/base/attempt';
import { errName } from '../../../../shared/base/error-name';
import type { Lang } from '../../../../shared/base/language';
import type { HvChatMessageView } from '../../../../shared/chat/chat-records';
import type { Logger } from '../../../base/logging/log';
import { withTimeLimit } from '../../../base/timing/time-limit';
import { createTimerSlot, type TimerSlot } from '../../../base/timing/timer-slot';
import type { Timers } from '../../../base/timing/timers';
import type { SystemNotificationOptions } from '../../../desktop/notifications/system-notice';
import type { HvChatNotifyLabel } from '../contract';
import type { ConversationFacts } from '../data/conversation-index';
import {
  accountNotifyContent,
  type ChatNotifyContent,
  messageNotifyContent,
  summaryNotifyContent,
} from './notice-content';

const NOTIFY_GAP_MS = 2_000;
/** Nobody waits longer for a name. */
const NOTIFY_NAME_WAIT_MS = 1_500;

type Burst = {
  lastAt: number;
  /** Messages of this burst, also the one that was shown at once. */
  run: number;
  waiting: number;
  readonly timer: TimerSlot;
  /** Of the newest notification that was begun. */
  seq: number;
};

export type ChatNotifierDeps = {
  lang: () => Lang;
  conversation: (id: string) => ConversationFacts | null;
  fetchConversation: (id: string) => Promise<ConversationFacts | null>;
  knownName: (accountId: string) => string | null;
  resolveName: (accountId: string) => Promise<string | null>;
  /** The page shows it, somebody looks at the window, and nothing covers it. */
  isConversationOnScreen: (conversationId: string) => boolean;
  previewAllowed: () => boolean;
  accountLabel: () => HvChatNotifyLabel | null;
  show: (notice: SystemNotificationOptions) => void;
  onClick: (conversationId: string) => void;
  /** On a notification of a chat that has ended. */
  onStaleClick: () => void;
  tagPrefix: string;
  group: string;
  timers: Timers;
  now: () => number;
  log: Logger;
};

export function createChatNotifier(deps: ChatNotifierDeps) {
  const { conversation, fetchConversation, knownName, resolveName, isConversationOnScreen, timers, now, log } = deps;
  const bursts = new Map<string, Burst>();
  let generation = 0;

  const soon = <Value>(lookUp: () => Promise<Value | null>) =>
    withTimeLimit<Value | null>(
      timers,
      NOTIFY_NAME_WAIT_MS,
      lookUp().catch(() => null),
      () => null,
    );
  const factsOf = async (id: string) => conversation(id) ?? (await soon(() => fetchConversation(id)));
  const nameOf = async (accountId: string) => knownName(accountId) ?? (await soon(() => resolveName(accountId)));

  function burstOf(id: string): Burst {
    const known = bursts.get(id);
    if (known) return known;
    const burst = { lastAt: Number.NEGATIVE_INFINITY, run: 0, waiting: 0, timer: createTimerSlot(timers), seq: 0 };
    bursts.set(id, burst);
    return burst;
  }

  /** Shows it, unless something newer was begun while its names were looked up. */
  async function display(id: string, burst: Burst, compose: () => Promise<ChatNotifyContent>) {
    const seq = ++burst.seq;
    const begunIn = generation;
    const content = await compose();
    if (generation !== begunIn || burst.seq !== seq || isConversationOnScreen(id)) return;
    show(id, content, begunIn);
  }

  function show(id: string, content: ChatNotifyContent, begunIn: number) {
    const label = attempt(deps.accountLabel, () => null);
    const named = label ? accountNotifyContent(content, label, deps.lang()) : content;
    const { privateTitle, privateBody } = named;
    const isWhole = attempt(deps.previewAllowed, () => false);
    attempt(
      () =>
        deps.show({
          ...named,
          ...(!isWhole && { title: privateTitle, body: privateBody }),
          tag: deps.tagPrefix + id,
          group: deps.group,
          onClick: () => (generation === begunIn ? deps.onClick(id) : deps.onStaleClick()),
        }),
      (error) => log.warn('notifikasi HV Chat gagal ditampilkan', { err: errName(error) }),
    );
  }

  const showMessage = (message: HvChatMessageView, burst: Burst) =>
    display(message.conversation_id, burst, async () => {
      const [facts, senderName] = await Promise.all([
        factsOf(message.conversation_id),
        nameOf(message.sender_account_id),
      ]);
      return messageNotifyContent({ lang: deps.lang(), conversation: facts, message, senderName });
    });

  const showSummary = (id: string, burst: Burst) => {
    const count = burst.run;
    return display(id, burst, async () => {
      const facts = await factsOf(id);
      const peerName = facts?.kind === 'direct' && facts.peer_account_id ? await nameOf(facts.peer_account_id) : null;
      return summaryNotifyContent({ lang: deps.lang(), conversation: facts, peerName, count });
    });
  };

  function summarize(id: string, burst: Burst) {
    if (burst.waiting === 0) return;
    burst.run += burst.waiting;
    burst.waiting = 0;
    burst.lastAt = now();
    showSummary(id, burst).catch(() => {});
  }

  return Object.freeze({
    /** `notify`: the engine finds it worth telling. */
    onMessage(message: HvChatMessageView, notify: boolean) {
      const id = message.conversation_id;
      const isWorthIt = notify && !message.outgoing && !message.from_blocked && !conversation(id)?.muted;
      if (!isWorthIt || isConversationOnScreen(id)) return;
      const burst = burstOf(id);
      const at = now();
      if (!burst.timer.isSet() && at - burst.lastAt >= NOTIFY_GAP_MS) {
        burst.lastAt = at;
        burst.run = 1;
        showMessage(message, burst).catch(() => {});
        return;
      }
      burst.waiting++;
      const waitMs = Math.min(NOTIFY_GAP_MS, Math.max(0, burst.lastAt + NOTIFY_GAP_MS - at));
      if (!burst.timer.isSet()) burst.timer.set(waitMs, () => summarize(id, burst));
    },

    /** The chat has ended: what waits is dropped, and old notifications only show the window. */
    clear() {
      generation++;
      for (const { timer } of bursts.values()) timer.cancel();
      bursts.clear();
    },
  });
}
