// Turns the lock's answers into what a pad shows.
import type {
  BiometricKind,
  LockAttemptResult,
  LockRefusal,
  LockStatus,
} from '../../../../../shared/privacy/lock-status';
import type { AppTextKey } from '../../../../logic/actions/attempt';
import type { getTranslator } from '../../../../texts/ui-translator';
import type { BiometricOutcome } from './surface-options';
import { type UnlockResult, unlockResult } from './unlock-result';

type Translate = ReturnType<typeof getTranslator>['t'];
/**
 * Partial, so a reason without an entry falls back to a general text where the table is read.
 */
type RefusalTexts = Partial<Record<LockRefusal, AppTextKey>>;

const SERVICE_TEXTS: RefusalTexts = {
  app_locked: 'lock.service.appLocked',
  not_protected: 'lock.service.notProtected',
};
/**
 * Unlike the service texts, this table is read without sorting out wrong or throttled answers
 * first; those get the general text.
 */
const BIOMETRIC_TEXTS: RefusalTexts = {
  pin_required: 'lock.biometric.pinRequired',
  failed: 'lock.biometric.failed',
  unavailable: 'lock.biometric.unavailable',
  app_locked: 'lock.service.appLocked',
};

/**
 * Turns an answer into the pad's result. The error text is asked for only when the reason is
 * neither a wrong secret nor a pause.
 */
function resultOf(answer: LockAttemptResult, errorText: (reason: LockRefusal) => string): UnlockResult {
  if (answer.ok) return unlockResult.ok;
  const { reason, retryAt } = answer;
  // A wrong secret carries its retry time along, since the same attempt may also start a pause.
  if (reason === 'wrong' || reason === 'wrong_current') return unlockResult.wrong(retryAt);
  return reason === 'throttled' ? unlockResult.throttled(retryAt) : unlockResult.error(errorText(reason));
}

/** Whoever has locked again while the secret was being checked needs no text about it. */
const isOvertaken = (answer: LockAttemptResult) => !answer.ok && answer.reason === 'canceled';

/**
 * The overtaken case has to be sorted out first, as the general mapping would make an error of it.
 * The other unnamed refusals share one text.
 */
export const appUnlockResultOf = (answer: LockAttemptResult, t: Translate) =>
  isOvertaken(answer) ? unlockResult.canceled : resultOf(answer, () => t('lock.unlockError'));

/**
 * The reason "app_locked" gets its own text, while "error" has no entry and gets the general
 * service text.
 */
export const serviceUnlockResultOf = (answer: LockAttemptResult, t: Translate) =>
  isOvertaken(answer)
    ? unlockResult.canceled
    : resultOf(answer, (reason) => t(SERVICE_TEXTS[reason] ?? 'lock.service.error'));

/** For a change of the settings that was confirmed with the secret. */
export const biometricSettingErrorText = (answer: LockAttemptResult, method: string, t: Translate) =>
  resultOf(answer, (reason) =>
    reason === 'biometric_unavailable'
      ? t('lock.settings.biometricUnavailable', { method })
      : t('lock.settings.failed'),
  );

/** Who closed the prompt needs no text about it. */
export const biometricUnlockErrorText = (answer: LockAttemptResult, method: string, t: Translate): string | null =>
  answer.ok || answer.reason === 'canceled'
    ? null
    : t(BIOMETRIC_TEXTS[answer.reason] ?? 'lock.service.error', { method });

/**
 * A refusal of whatever kind counts as declined, even a closed prompt, whose message is null.
 */
export const biometricOutcomeOf = (answer: LockAttemptResult, method: string, t: Translate): BiometricOutcome =>
  answer.ok ? answer : { ok: false, message: biometricUnlockErrorText(answer, method, t), declined: true };

/**
 * A missing kind reads "lock.biometric.generic".
 */
export const biometricLabel = (t: Translate, kind: BiometricKind | null | undefined) =>
  t(`lock.biometric.${kind ?? 'generic'}`);

/**
 * Without a biometric entry the first comparison is false, so the rest is not read.
 */
export const biometricUsable = ({ biometric }: LockStatus) =>
  biometric?.enabled === true && biometric.available && !biometric.pinRequired;
