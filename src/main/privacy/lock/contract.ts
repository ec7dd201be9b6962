// What the rest of the application may ask of the app lock.
import type { Unsubscribe } from '../../../shared/base/event';
import type {
  BiometricAvailability,
  LockAttemptResult,
  LockChangeResult,
  LockMethod,
  LockStatus,
  LockTarget,
} from '../../../shared/privacy/lock-status';

export type LockReason = 'manual' | 'shortcut' | 'tray' | 'idle' | 'system' | 'remote';
export type NewSecret = { method: LockMethod; secret: string; currentSecret?: string | undefined };

export type LockService = {
  status(): LockStatus;
  onChange(listener: (status: LockStatus) => void): Unsubscribe;
  /** The person has just proven who they are. Told before anything shows. */
  onOpened(listener: () => void): Unsubscribe;
  /** The whole application, not a single service. */
  isLocked(): boolean;
  /** Notifications must not tell what they are about. */
  contentHidden(): boolean;

  configure(next: NewSecret): Promise<LockChangeResult>;
  disable(currentSecret: string): Promise<LockChangeResult>;
  /**
   * Also the check of the secret for other features: `ok` and "not_configured" count as proven. A right secret unlocks
   * the application, a wrong one counts toward the pause. Calls take turns.
   */
  unlock(secret: string, options?: { alsoService?: string | undefined }): Promise<LockAttemptResult>;
  /** Locks the protected services, and the application unless the user chose to protect services only. */
  lockNow(reason?: LockReason): void;
  /** Locks the application whatever the user chose. False without a secret. */
  lockAppNow(reason: LockReason): boolean;
  noteActivity(): void;

  isServiceLocked(id: string): boolean;
  /** Null while the service is not locked. */
  serviceNotificationMode(id: string): 'hidden' | 'muted' | null;
  setServiceLocked(id: string, isProtected: boolean, currentSecret: string | null): Promise<LockAttemptResult>;
  lockService(id: string): LockStatus;
  unlockService(id: string, secret: string): Promise<LockAttemptResult>;

  biometricStatus(): Promise<BiometricAvailability>;
  setBiometric(isEnabled: boolean, currentSecret: string | null): Promise<LockAttemptResult>;
  unlockWithBiometric(target: LockTarget): Promise<LockAttemptResult>;

  /** While any source holds, the hub sees the assistant as switched off. */
  setAiHold(source: string, isHeld: boolean): void;
  aiHeld(): boolean;
  onAiHoldChange(listener: () => void): Unsubscribe;

  /** Since when the privacy screen may be left only with the secret. Survives a restart; null without a secret. */
  privacyHold(): string | null;
  setPrivacyHold(isOn: boolean): void;

  /** Saves what is left of a pause. */
  flush(): void;
};
