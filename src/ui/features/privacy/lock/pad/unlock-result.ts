// The outcome of one submitted secret, as the pad shows it.
export type UnlockResult = {
  readonly kind: 'ok' | 'wrong' | 'throttled' | 'canceled' | 'error';
  /** Null: the pad chooses its own text. */
  readonly message: string | null;
  /** The end of a pause. */
  readonly retryAt: string | null;
};

export const unlockResult = Object.freeze({
  ok: Object.freeze<UnlockResult>({ kind: 'ok', message: null, retryAt: null }),
  canceled: Object.freeze<UnlockResult>({ kind: 'canceled', message: null, retryAt: null }),
  wrong: (retryAt: string | null = null, message: string | null = null): UnlockResult => ({
    kind: 'wrong',
    message,
    retryAt,
  }),
  throttled: (retryAt: string | null): UnlockResult => ({ kind: 'throttled', message: null, retryAt }),
  error: (message: string | null): UnlockResult => ({ kind: 'error', message, retryAt: null }),
});
