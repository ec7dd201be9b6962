// A call that is turned down, as the core will read it.
import type { HvChatErrorName } from '../../shared/chat/chat-result';

export type ErrorData = { detail?: string; field?: string; retry_after_ms?: number };

export class EngineError extends Error {
  constructor(
    readonly kind: HvChatErrorName,
    readonly data: ErrorData = {},
  ) {
    super(kind);
  }
}

export const forbidden = (detail: string) => new EngineError('forbidden', { detail });
export const invalidArgument = (field: string) => new EngineError('invalid_argument', { field });
export const detailOf = (error: unknown) => (error instanceof EngineError ? error.data.detail : undefined);

/** For work that is tried again by itself: a refusal or a lost connection is let go, a fault is not. */
export function ignoreRefusal(error: unknown) {
  if (!(error instanceof EngineError)) throw error;
}
