// Messages between a page's first script and the core. The host says who sent one; nothing of that is taken from it.

import type { Page, PageMessage, Unsubscribe } from '../../api';
import { attempt } from '../../attempt';
import type { ReportError } from '../../events';
import { pack, unpack } from '../../in-page/copy-values';
import type { HostToPage, Observation, PageToHost, WireKeyRule } from '../../in-page/page-wire';
import type { ProtocolTarget } from '../protocol/protocol';
import type { SerialQueue } from '../protocol/serial-queue';
import type { PageFrames } from './page-frames';

export type PageMessages = ReturnType<typeof createPageMessages>;
export type PageMessagesDeps = {
  page: () => Page;
  frames: PageFrames;
  queue: SerialQueue;
  /** The world in which the host's script runs: "" is the page's own. */
  world: string;
  receiver: string;
  secret: string;
  limits: MessageLimits;
  onSeen: (seen: Observation, frameId: string) => void;
  onFirstScriptFailed: (error: string) => void;
  /** Answers a dialog from outside the page, through the element that shows it. */
  answerAtElement: (message: string, accept: boolean, promptText?: string) => void;
  report: ReportError;
};
export type MessageLimits = { charactersEach: number; messagesASecond: number };
type Handler = (message: PageMessage) => unknown;
type AskedQuestion = { name: string; args: unknown[]; frameId: string };

const KINDS: ReadonlySet<unknown> = new Set(['send', 'request', 'question', 'seen', 'failed']);
const NO_ANSWER = 'null';
const UNHEARD_MS = 1_000;
/** What a page has left unsaid counts for so long: when the core has stood still, it hears all of that at once. */
const SAVED_SECONDS = 60;

export function createPageMessages(deps: PageMessagesDeps) {
  const { page, frames, queue, world, receiver, secret, limits, onSeen, onFirstScriptFailed, report } = deps;
  const listeners = new Map<string, Set<{ call: Handler }>>();
  const requests = new Map<string, Handler>();
  const questions = new Map<string, Handler>();
  // A question comes in two parts, by two ways: what it asks, and the dialog that keeps the page waiting.
  const asked = new Map<string, AskedQuestion>();
  const openDialogs = new Map<string, { close: (promptText: string) => void; isHeard: boolean }>();
  const outgoing = new Map<string, HostToPage[]>();
  const thisSecond = () => Math.floor(performance.now() / 1_000);
  let countedSecond = thisSecond();
  let count = 0;
  let allowed = limits.messagesASecond;

  const register = (handlers: Map<string, Handler>, name: string, handler: Handler): Unsubscribe => {
    handlers.set(name, handler);
    return () => {
      if (handlers.get(name) === handler) handlers.delete(name);
    };
  };

  function post(frameId: string, message: HostToPage) {
    const waiting = outgoing.get(frameId);
    if (waiting) return void waiting.push(message);
    outgoing.set(frameId, [message]);
    return queueMicrotask(() => {
      // All that was sent in one turn travels together, in its order.
      const messages = outgoing.get(frameId);
      outgoing.delete(frameId);
      if (messages) deliver(frameId, messages);
    });
  }

  function deliver(frameId: string, messages: readonly HostToPage[]) {
    const uniqueContextId = frames.worldOf(frameId, world);
    if (uniqueContextId === null) return null; // no document that could hear it
    const expression = `${receiver}(${JSON.stringify(messages)})`;
    return frames.targetOf(frameId)?.send('Runtime.evaluate', { expression, uniqueContextId, silent: true });
  }

  const stamp = (frameId: string, args: unknown[]): PageMessage => {
    const frame = frames.find(frameId);
    return Object.freeze({
      arguments: args,
      page: page(),
      frame,
      isTopFrame: frameId === frames.mainFrameId,
      url: frame?.url ?? '',
      origin: frame?.origin ?? 'null',
    });
  };

  /** A page that floods its channel loses messages; it cannot hold up the others. */
  function isTooMuch(text: string): boolean {
    const second = thisSecond();
    if (second !== countedSecond) {
      const seconds = Math.min(second - countedSecond, SAVED_SECONDS);
      const unsaid = Math.max(allowed - count, 0);
      allowed = Math.min(unsaid + seconds * limits.messagesASecond, SAVED_SECONDS * limits.messagesASecond);
      countedSecond = second;
      count = 0;
    }
    count++;
    if (count === allowed + 1) report(new Error('a page sends too many messages: the rest are dropped'));
    if (text.length > limits.charactersEach) report(new Error('a page sent a message that is too large'));
    return count > allowed || text.length > limits.charactersEach;
  }

  function take(text: string, frameId: string) {
    const isDropped = isTooMuch(text);
    if (isDropped && !text.startsWith('["question"')) return;
    const message = JSON.parse(text) as PageToHost;
    if (!Array.isArray(message) || !KINDS.has(message[0])) return;
    if (message[0] === 'seen') return onSeen({ type: message[1], facts: message[2] } as Observation, frameId);
    if (message[0] === 'failed') return onFirstScriptFailed(String(message[1]));
    const [kind, nameText, packed, id = 0] = message;
    const name = String(nameText);
    const args = unpack(packed);
    if (!Array.isArray(args)) return;
    if (kind === 'question') {
      // Whatever a page has done, it stands still until it gets an answer: one that nobody gives is null.
      asked.set(String(id), { name: isDropped ? '' : name, args, frameId });
      return answerQuestion(String(id));
    }
    const stamped = stamp(frameId, args);
    if (kind === 'request') return void answerRequest(name, stamped, id, frameId);
    for (const { call } of [...(listeners.get(name) ?? [])]) {
      attempt(() => call(stamped), report);
    }
  }

  async function answerRequest(name: string, message: PageMessage, id: number, frameId: string) {
    let answer: HostToPage;
    try {
      const handler = requests.get(name);
      if (!handler) throw new Error(`No handler registered for '${name}'`);
      answer = ['answer', id, true, pack(await handler(message))];
    } catch (error) {
      answer = ['answer', id, false, error instanceof Error ? error.message : String(error)];
    }
    post(frameId, answer); // a document that came meanwhile does not know the number
  }

  function closeDialog(id: string, answer: string) {
    const dialog = openDialogs.get(id);
    openDialogs.delete(id);
    dialog?.close(answer);
  }

  function answerQuestion(id: string) {
    const question = asked.get(id);
    const dialog = openDialogs.get(id);
    if (!question || !dialog) return; // the other part is still on its way
    asked.delete(id);
    dialog.isHeard = true;
    const answer = (text: string) => closeDialog(id, text);
    const handler = questions.get(question.name);
    const settle = (value: unknown) => answer(JSON.stringify(pack(value ?? null)));
    const refuse = (error: unknown) => {
      report(error);
      answer(NO_ANSWER);
    };
    try {
      const value = handler ? handler(stamp(question.frameId, question.args)) : null;
      if (value instanceof Promise) value.then(settle).catch(refuse);
      else settle(value);
    } catch (error) {
      refuse(error);
    }
  }

  return Object.freeze({
    /** Hears what this target's documents say. */
    follow(target: ProtocolTarget, binding: string) {
      const frameOfContext = new Map<number, string>();
      target.on(
        'Runtime.executionContextCreated',
        ({ context }: { context: { id: number; auxData?: { frameId?: string } } }) => {
          frameOfContext.set(context.id, context.auxData?.frameId ?? '');
        },
      );
      target.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
        const frameId = frameOfContext.get(executionContextId);
        if (name === binding && frameId) queue.push(() => take(payload, frameId));
      });
      // Also when the document goes away under its question.
      target.on('Page.javascriptDialogClosed', () => openDialogs.clear());
      target.on('Page.javascriptDialogOpening', ({ message, type }) => {
        // Once the browser has chosen the page that comes next, this connection leads there, and past the open dialog.
        const answer = (accept: boolean, promptText?: string) =>
          target
            .send('Page.handleJavaScriptDialog', { accept, promptText })
            .catch(() => target.isGone || deps.answerAtElement(message, accept, promptText));
        if (type === 'prompt' && message.startsWith(secret)) {
          const id = message.slice(secret.length);
          openDialogs.set(id, { close: (text) => void answer(true, text), isHeard: false });
          // What it asks can be lost in the same way.
          const giveUp = () => {
            if (openDialogs.get(id)?.isHeard === false) closeDialog(id, NO_ANSWER);
          };
          setTimeout(() => queue.push(giveUp), UNHEARD_MS).unref();
          return queue.push(() => answerQuestion(id));
        }
        // A page's own dialogs get their usual answer at once; what the core shows instead is asked by the page's script.
        return answer(type === 'alert' || type === 'beforeunload');
      });
    },
    /** The page is about to leave, and could not while it waits for an answer. */
    endQuestions() {
      for (const id of [...openDialogs.keys()]) closeDialog(id, NO_ANSWER);
    },
    send(name: string, payload: unknown, frameId: string) {
      post(frameId, ['message', name, pack(payload)]);
    },
    /** At once, so that the rules are there before any key that follows. */
    sendKeyRules(rules: readonly WireKeyRule[], frameId: string) {
      deliver(frameId, [['keyRules', rules]]);
    },
    /** The word that the last right click met. False: it is not there any more. */
    selectWord: async (frameId: string) => (await deliver(frameId, [['selectWord']]))?.result.value === true,
    /** False: it is not there any more. */
    keepCursor: async (frameId: string) => (await deliver(frameId, [['keepCursor']]))?.result.value === true,
    async holdsTypedText() {
      const answers = frames.listIds().map((frameId) => deliver(frameId, [['holdsTypedText']]));
      const isHeld = await Promise.all(answers.map((answer) => answer?.catch(() => null))); // a frame may have gone
      return isHeld.some((answer) => answer?.result.value === true);
    },
    returnCursor: (frameId: string) => deliver(frameId, [['returnCursor']]),
    onMessage(name: string, listener: (message: PageMessage) => void): Unsubscribe {
      const entry = { call: listener };
      const known = listeners.get(name) ?? new Set();
      listeners.set(name, known.add(entry));
      return () => void known.delete(entry);
    },
    handleRequest: (name: string, handler: Handler) => register(requests, name, handler),
    handleQuestion: (name: string, handler: Handler) => register(questions, name, handler),
    /** The page stands still until a question is answered. */
    isWaiting: () => openDialogs.size > 0,
  });
}
