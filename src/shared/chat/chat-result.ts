// How a chat operation ends, and how the engine's errors are read.
import { isRecord } from '../base/identifiers';

export const HVCHAT_ERROR_CODES = Object.freeze({
  not_ready: 1001,
  not_enrolled: 1002,
  not_connected: 1003,
  unknown_conversation: 1004,
  conversation_blocked: 1005,
  conversation_broken: 1006,
  left: 1007,
  forbidden: 1008,
  rate_limited: 1009,
  quota_exceeded: 1010,
  too_large: 1011,
  no_key_packages: 1012,
  db_key_rejected: 1013,
  identity_mismatch: 1014,
  busy: 1015,
  invalid_argument: 1016,
});
export type HvChatErrorName = keyof typeof HVCHAT_ERROR_CODES;

export const RPC_METHOD_NOT_FOUND = -32_601;
export const RPC_INVALID_PARAMS = -32_602;
export const DETAIL_PATTERN = /^[a-z][a-z0-9_.-]{0,63}$/;
const MAX_RETRY_AFTER_MS = 86_400_000;

export type HvChatFailure = {
  ok: false;
  error: string;
  detail?: string;
  retryAfterMs?: number;
  /** Server times: when it will be possible, or since when it has been so. */
  until?: string;
  since?: string;
  /** What becomes of a send that was not confirmed. */
  pending?: 'held' | 'uncertain' | 'failed';
};
export type HvChatResult<Value = null> = { ok: true; value: Value } | HvChatFailure;

export type EngineTokenReply =
  | { ok: true; token: string }
  | { ok: false; code: number; message: string; data?: { detail?: string; retry_after_ms?: number } };

export function failureFromRpcError(code: number, data: unknown): HvChatFailure {
  const error = Object.entries(HVCHAT_ERROR_CODES).find(([, known]) => known === code)?.[0];
  if (!error || !isRecord(data)) return { ok: false, error: error ?? 'internal' };

  const detail = typeof data.detail === 'string' ? data.detail : data.field;
  const waitMs = data.retry_after_ms;
  const isWait = typeof waitMs === 'number' && Number.isFinite(waitMs) && waitMs >= 0;
  return {
    ok: false,
    error,
    ...(typeof detail === 'string' && DETAIL_PATTERN.test(detail) && { detail }),
    ...(isWait && { retryAfterMs: Math.min(Math.round(waitMs), MAX_RETRY_AFTER_MS) }),
  };
}
