// The state of the app lock and of the services that are locked by themselves.
export type LockMethod = 'pin' | 'password';

export type BiometricStatus = {
  readonly available: boolean;
  readonly kind: 'windows_hello' | 'touch_id' | null;
  readonly reason: string | null;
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

export type UnlockResult = { ok: true } | { ok: false; reason: string; retryAt?: string | null };
