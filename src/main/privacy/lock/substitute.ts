// Without the app lock everything is open.
import type { Lang } from '../../../shared/base/language';
import type { LockStatus } from '../../../shared/privacy/lock-status';
import { markSubstitute, neverCalls, refusalsOf } from '../../base/substitutes/substitute';
import { refuseWith } from '../../base/substitutes/unavailable';
import type { LockService } from './contract';

const unlocked = (): LockStatus => ({
  configured: false,
  locked: false,
  method: null,
  failedAttempts: 0,
  retryAt: null,
});

export const createLockSubstitute = ({ lang }: { lang: () => Lang }): LockService =>
  markSubstitute({
    ...refusalsOf('lock', refuseWith(lang)),
    status: unlocked,
    lockNow() {}, // without a secret nobody could unlock it again
    lockAppNow: () => false,
    biometricStatus: async () => ({ available: false, kind: null, reason: 'unsupported_os' }),
    lockService: unlocked,
    isLocked: () => false,
    isServiceLocked: () => false,
    contentHidden: () => false,
    noteActivity() {},
    serviceNotificationMode: () => null,
    onChange: neverCalls,
    setAiHold() {},
    aiHeld: () => false,
    onAiHoldChange: neverCalls,
    privacyHold: () => null,
    setPrivacyHold() {},
  });
