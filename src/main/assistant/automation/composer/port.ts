// The message box of one chat. Every call names that chat, and the page refuses it in any other.
import type {
  ChatIdentity,
  ComposerAction,
  ComposerOperations,
  ComposerReading,
  ComposerRequest,
  OutgoingRequest,
} from '../../../../shared/assistant/page-operations';
import type { AutomationContext } from '../adapter';
import { ChatChangedError, chatInUseError, throwIfAborted } from '../errors';
import { type PageAgent, pageCalls } from '../page-agent';
import type { PageDriver } from '../page-driver';
import { collapseWs } from '../text-rules';
import { pollUntil, unlessTimedOut } from '../waits';

/** What stood beside a text may go a moment after it. */
const IN_USE_MS = 500;

/** The newest outgoing bubble before the send. */
export type Snapshot = Omit<OutgoingRequest, 'expectChat'>;
export type ComposerPort = ReturnType<typeof createComposerPort>;
export type ComposerPlace = { driver: PageDriver; agent: PageAgent<ComposerOperations>; identity?: ChatIdentity };

export const isEmpty = ({ ok, text }: ComposerReading) => ok && collapseWs(text) === '';
export const holds = ({ ok, text }: ComposerReading, message: string) => ok && collapseWs(text) === collapseWs(message);

export function createComposerPort({ driver, agent, identity }: ComposerPlace, context: AutomationContext) {
  const { signal } = context;
  const call = pageCalls(driver, agent, { signal });

  async function run(action: ComposerAction, fields: Pick<ComposerRequest, 'text' | 'method'> = {}) {
    const reading = await call('composer', { action, ...fields, expectChat: identity });
    if (reading.reason === 'chat_changed') throw new ChatChangedError();
    return reading;
  }

  /** The first value that passes, or null. Another chat counts as "not yet" here, and fails the next direct call. */
  const settle = <T>(probe: () => Promise<T>, until: (value: T) => boolean, timeoutMs: number, intervalMs = 60) =>
    unlessTimedOut(pollUntil(probe, { until, timeoutMs, intervalMs, signal }), signal);

  return Object.freeze({
    driver,
    context,
    run,
    settle,
    /** An editor may take a change a moment later, so it is judged by reading again. */
    readUntil: (until: (reading: ComposerReading) => boolean, ms: number) => settle(() => run('read'), until, ms),

    async outgoing(snapshot: Snapshot) {
      const reading = await call('outgoing', { ...snapshot, expectChat: identity });
      if (reading.chatChanged) throw new ChatChangedError();
      return reading;
    },

    /** Before real input, which the page cannot refuse. */
    async check() {
      if (identity) await run('read');
    },
    /** Enter would change an old message, answer one, or send others along. */
    async requireFree() {
      const isFree = ({ inUse }: ComposerReading) => !inUse;
      if (isFree(await run('read')) || (await settle(() => run('read'), isFree, IN_USE_MS))) return;
      throw chatInUseError();
    },
    /** Before each step that brings the message further. */
    mayGoOn() {
      throwIfAborted(signal);
      context.command.requirePermission();
    },
  });
}
