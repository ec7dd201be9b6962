// What the parts of one account's chat share: who it is, its running engine, and whether it still counts.
import type { HvChatResult } from '../../../../shared/chat/chat-result';
import type { EngineMethod, EngineParams } from '../../../../shared/chat/engine-protocol';
import type { HvChatPhase } from '../../../../shared/chat/hvchat-state';
import type { EngineCall, EngineHost } from '../../engine/contract';
import { UNAVAILABLE } from '../refusals';

export type AccountCore = {
  readonly accountId: string;
  readonly folder: string;
  /** Null until it is known; never replaced by another. */
  chatId: string | null;
  /** Only engine-run.ts sets it. */
  host: EngineHost | null;
  /** The chat server has ended this device's session. */
  isEnded: boolean;
  /** For an update: the same account goes on afterwards. */
  readonly isPaused: boolean;
  /** For good. Whatever still comes is dropped: ask again after every wait. */
  readonly isCancelled: boolean;
  /** Paused, cancelled, or about to be: nothing is begun any more. */
  isHalted(): boolean;
  runs(host: EngineHost): boolean;
  pause(): void;
  /** Ends a pause only. */
  resume(): void;
  /** The end is on its way. */
  halt(): void;
  cancel(): void;

  readonly ask: EngineCall;
  /** For what a message says: nothing leaves while the application is locked or covered. */
  readonly read: EngineCall;
  /** Where only success counts. */
  tell<Method extends EngineMethod>(method: Method, params: EngineParams<Method>): Promise<HvChatResult>;
};
export type AccountCoreDeps = {
  accountId: string;
  folder: string;
  isGated: () => boolean;
  phase: () => HvChatPhase;
};

const ANSWERING: readonly HvChatPhase[] = ['ready', 'needs_enroll', 'ended'];

export function createAccountCore({ accountId, folder, isGated, phase }: AccountCoreDeps): AccountCore {
  let stage: 'running' | 'paused' | 'halting' | 'cancelled' = 'running';

  const ask: EngineCall = async (method, params, options) =>
    core.host && !core.isCancelled && ANSWERING.includes(phase())
      ? core.host.call(method, params, options)
      : UNAVAILABLE;

  const core: AccountCore = {
    accountId,
    folder,
    chatId: null,
    host: null,
    isEnded: false,
    get isPaused() {
      return stage === 'paused';
    },
    get isCancelled() {
      return stage === 'cancelled';
    },
    isHalted: () => stage !== 'running',
    runs: (host) => !core.isCancelled && core.host === host,
    pause() {
      if (stage === 'running') stage = 'paused';
    },
    resume() {
      if (stage === 'paused') stage = 'running';
    },
    halt() {
      if (stage !== 'cancelled') stage = 'halting';
    },
    cancel() {
      stage = 'cancelled';
    },

    ask,
    async read(method, params, options) {
      const answer = await ask(method, params, options);
      return isGated() || core.isCancelled ? UNAVAILABLE : answer;
    },
    async tell(method, params) {
      const answer = await ask(method, params);
      return answer.ok ? { ok: true, value: null } : answer;
    },
  };
  return core;
}
