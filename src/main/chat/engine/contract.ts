// The chat engine as the rest of the chat sees it: where it is, what starts it, and one that runs.
import type { HvChatTokenScope } from '../../../shared/chat/chat-records';
import type { EngineTokenReply, HvChatResult } from '../../../shared/chat/chat-result';
import type {
  EngineEventName,
  EngineEventParams,
  EngineMethod,
  EngineParams,
  EngineResult,
} from '../../../shared/chat/engine-protocol';

/** An empty digest is not checked: a development build without a stamp. */
export type EngineLocation =
  | { readonly available: true; readonly path: string; readonly sha256: string }
  | { readonly available: false; readonly why: 'no_binary' | 'no_fingerprint' };

/** Where the engine finds the chat server. The pins are digests of its TLS keys. */
export type ChatEndpoint = { readonly url: string; readonly pins: readonly string[]; readonly usable: boolean };

export type EngineEvent = {
  [Name in EngineEventName]: { readonly name: Name; readonly params: EngineEventParams<Name> };
}[EngineEventName];

export type EngineExit = {
  readonly cause: 'exit' | 'spawn_failed' | 'protocol_error';
  readonly exitCode: number | null;
  readonly signal: string | null;
};

export type EngineHandlers = {
  readonly onEvent: (event: EngineEvent) => void;
  readonly onTokenGet: (scope: HvChatTokenScope) => EngineTokenReply | Promise<EngineTokenReply>;
  /** Once, however it ended. */
  readonly onExit: (exit: EngineExit) => void;
  /** Asked last of all before the process begins. */
  readonly mayStart?: () => boolean;
};

/** Never fails by throwing. */
export type EngineCall = <Method extends EngineMethod>(
  method: Method,
  params: EngineParams<Method>,
  options?: { readonly timeoutMs?: number },
) => Promise<HvChatResult<EngineResult<Method>>>;

export type EngineHost = {
  readonly call: EngineCall;
  kill(): void;
  /** Done when the process has ended, if need be by force. */
  stop(): Promise<void>;
};

export type EngineStart =
  | { readonly ok: true; readonly host: EngineHost }
  | { readonly ok: false; readonly reason: 'unavailable' | 'integrity' | 'spawn_failed' };
export type EngineFactory = (handlers: EngineHandlers) => Promise<EngineStart>;
