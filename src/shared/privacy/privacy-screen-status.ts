// The state of the privacy screen, and the ways out of it.
export type PrivacyScreenStatus = {
  readonly active: boolean;
  /** The user has turned the feature on. */
  readonly available: boolean;
  readonly unavailableReason: 'disabled' | null;
  readonly since: string | null;
  /** The user asked for it, and the app lock has a secret. */
  readonly exitRequiresAuth: boolean;
  readonly shortcut: {
    readonly accelerator: string;
    readonly global: boolean;
    readonly registered: boolean;
    readonly problem: 'invalid' | 'no_modifier' | 'reserved' | 'conflict' | null;
  };
  readonly heldNotifications: number;
};

/** "pin" carries the app lock's secret of either kind. */
export type PrivacyExitAuth = { method: 'pin'; secret: string } | { method: 'biometric' };
export type PrivacyExitRefusal = {
  ok: false;
  reason: 'auth_required' | 'wrong' | 'throttled' | 'biometric_failed' | 'biometric_unavailable';
  retryAt: string | null;
};
export type PrivacyExitResult = { ok: true; status: PrivacyScreenStatus } | PrivacyExitRefusal;
