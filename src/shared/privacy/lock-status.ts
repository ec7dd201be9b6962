// The state of the app lock and of the services that are locked by themselves.
export type LockMethod = 'pin' | 'password';

export type BiometricKind = 'windows_hello' | 'touch_id';
export type BiometricReason =
  'unsupported_os' | 'no_hardware' | 'not_enrolled' | 'disabled_by_policy' | 'helper_missing' | 'unknown';
export type BiometricAvailability = {
  readonly available: boolean;
  readonly kind: BiometricKind | null;
  readonly reason: BiometricReason | null;
};

export type BiometricStatus = BiometricAvailability & {
  readonly enabled: boolean;
  readonly failures: number;
  readonly pinRequired: boolean;
};

export type LockStatus = {
  readonly configured: boolean;
  readonly locked: boolean;
  readonly method: LockMethod | null;
  readonly failedAttempts: number;
  readonly retryAt: string | null;
  /** The lock's file was damaged, and the lock is off because of it. */
  readonly problem?: 'file_corrupt' | 'file_unreadable';
  // The rest is there once a secret is set.
  readonly protectedServices?: readonly string[];
  /** The protected ones that are closed right now. */
  readonly lockedServices?: readonly string[];
  readonly biometric?: BiometricStatus;
  readonly pinLength?: number | null;
  readonly attemptsBeforePause?: number;
  readonly nextPauseMs?: number;
};

export type LockTarget = { kind: 'app'; alsoService?: string | undefined } | { kind: 'service'; id: string };

export type LockRefusal =
  | 'not_configured'
  | 'throttled'
  | 'wrong'
  | 'wrong_current' // a change needs the secret, and it is missing or wrong
  | 'app_locked'
  | 'not_protected'
  | 'unknown_service'
  | 'unavailable' // biometric unlock is off, or not possible now
  | 'pin_required'
  | 'canceled'
  | 'failed'
  | 'biometric_unavailable' // it cannot be turned on
  | 'error'; // only in the page: the request itself failed

/** `retryAt` is the end of the pause that runs, or that this attempt has started. */
export type LockAttemptResult = { ok: true } | { ok: false; reason: LockRefusal; retryAt: string | null };
/** `message` is in the user's language. */
export type LockChangeResult =
  { ok: true } | { ok: false; reason: 'throttled' | 'wrong_current' | 'weak'; message: string };
