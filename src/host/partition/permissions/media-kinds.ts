// The browser asks for "media" without saying whether it means camera or microphone, so a page's calls are watched.
// What they say only words the question: who asks is the browser's word, and media-rights.ts holds the page to the answer.
import { randomBytes } from 'node:crypto';
import type { Page } from '../../api';
import { MEDIA_KINDS, type MediaKind } from '../../browser/media/media-rights';
import type { Target, TargetOwner } from '../../browser/target';
import { DEVICE_NAMES_SCRIPT, LEARN_NAMES, NAMES_WANTED } from './device-names';
import type { StateQuestion } from './permission-states';
import { addScriptPair } from './script-pair';

/** Without kinds: it only lets the page learn the names of its devices. */
export type MediaCall = { kinds: readonly MediaKind[]; url: string; isMainFrame: boolean };
/** Without kinds: the call has ended. */
type Told = { id: string; kinds: string[]; origin: string; url: string; isMainFrame: boolean };
type OpenCall = Told & { target: Target; contextId: number; page: Page | null };

const BINDING = 'tellMediaCall';
const WAIT_MS = 150; // a call and its question come by different ways
const LEARNING_WAIT_MS = 3_000; // nobody is to be asked about a call that is not the page's own
const MOST_CALLS = 100;

const originOf = (address: string) => URL.parse(address)?.origin;

export function createMediaKinds(isGranted: (question: StateQuestion) => boolean) {
  const eventName = randomBytes(12).toString('hex'); // no page can guess it, and it lives in this run only
  let calls: OpenCall[] = []; // the oldest first, as the browser asks
  const waiting = new Set<() => void>();
  const learning = new Set<Page>();

  // The page's own world. The browser gets the very values that were read: a getter could answer differently twice.
  // To the browser null is a wish without details.
  const inPage = `{
    const { apply } = Reflect, { dispatchEvent } = EventTarget.prototype, target = performance, Event = CustomEvent;
    const { then } = Promise.prototype, native = globalThis.MediaDevices?.prototype.getUserMedia;
    const tell = (detail) => apply(dispatchEvent, target, [new Event('${eventName}', { __proto__: null, detail })]);
    const read = (wish) => wish === null ? true : wish || false;
    let lastId = 0;
    if (native) MediaDevices.prototype.getUserMedia = new Proxy(native, {
      __proto__: null,
      apply(call, self, words) {
        let copy;
        try {
          copy = { __proto__: null, audio: read(words[0]?.audio), video: read(words[0]?.video) };
        } catch {
          return apply(call, self, words);
        }
        const id = '' + ++lastId;
        tell(id + (copy.video ? ' video' : '') + (copy.audio ? ' audio' : ''));
        return apply(then, apply(call, self, [copy]), [
          (stream) => (tell(id), stream),
          (error) => { tell(id); throw error; },
        ]);
      },
    });
  }`;
  const isolated = `{
    const tellCall = (id, kinds) =>
      ${BINDING}(JSON.stringify({ id, kinds, origin, url: location.href, isMainFrame: top === self }));
    performance.addEventListener('${eventName}', ({ detail }) => {
      const [id, ...kinds] = detail.split(' ');
      tellCall(id, kinds);
    });
    ${DEVICE_NAMES_SCRIPT}
  }`;

  async function learnNames(page: Page, target: Target, contextId: number) {
    learning.add(page);
    await target.send('Runtime.evaluate', { contextId, expression: LEARN_NAMES, awaitPromise: true }).catch(() => {});
    learning.delete(page);
  }

  function follow(target: Target, owner: TargetOwner) {
    const forget = (isOver: (call: OpenCall) => boolean) => {
      calls = calls.filter((call) => call.target !== target || !isOver(call));
    };
    target.on('Runtime.bindingCalled', (called) => {
      if (called.name !== BINDING) return;
      const told = JSON.parse(called.payload) as Told;
      const contextId = called.executionContextId;
      if (told.kinds.includes(NAMES_WANTED)) {
        const { page } = owner;
        if (page && isGranted({ ...told, page, kind: 'audio' })) learnNames(page, target, contextId);
        return;
      }
      if (told.kinds.length === 0) return forget((call) => call.contextId === contextId && call.id === told.id);
      calls = [...calls.slice(-MOST_CALLS), { ...told, target, contextId, page: owner.page }];
      for (const wake of waiting) wake();
    });
    target.on('Runtime.executionContextDestroyed', ({ executionContextId }) =>
      forget(({ contextId }) => contextId === executionContextId),
    );
    target.on('Runtime.executionContextsCleared', () => forget(() => true));
    target.onGone(() => forget(() => true));
  }

  function waitFor(isThere: () => unknown, longestMs: number) {
    return new Promise<void>((resolve) => {
      const end = () => {
        waiting.delete(look);
        resolve();
      };
      const look = () => void (isThere() && end());
      waiting.add(look);
      setTimeout(end, longestMs).unref();
      look();
    });
  }

  return Object.freeze({
    async prepare(target: Target, owner: TargetOwner) {
      follow(target, owner);
      await Promise.all([target.send('Runtime.enable'), addScriptPair(target, BINDING, { inPage, isolated })]);
    },
    /** The call behind the browser's question about this address; without one both kinds are asked for, never none. */
    async take(page: Page | null, address: string): Promise<MediaCall> {
      const origin = originOf(address);
      const find = () => calls.find((call) => call.page === page && call.origin === origin);
      await waitFor(find, page && learning.has(page) ? LEARNING_WAIT_MS : WAIT_MS);
      const call = find();
      if (!call) return { kinds: MEDIA_KINDS, url: address, isMainFrame: originOf(page?.url ?? '') === origin };
      calls = calls.filter((other) => other !== call);
      const kinds = MEDIA_KINDS.filter((kind) => call.kinds.includes(kind));
      return { kinds, url: originOf(call.url) === origin ? call.url : address, isMainFrame: call.isMainFrame };
    },
  });
}
