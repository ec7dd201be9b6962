// Lets a lock screen's pad open its target with biometrics.
import type { LockStatus, LockTarget } from '../../../../shared/privacy/lock-status';
import { getTranslator } from '../../../texts/ui-translator';
import { unlockWithBiometric } from './lock-requests';
import { biometricLabel, biometricOutcomeOf } from './pad/answer-mappers';
import type { BiometricPadOption } from './pad/surface-options';

/**
 * The prefix keeps the two kinds apart: a service with the id "app" becomes "svc:app".
 */
export const episodeOf = (target: LockTarget) => (target.kind === 'app' ? 'app' : `svc:${target.id}`);

export function biometricOption(
  { biometric }: LockStatus,
  target: LockTarget,
  auto: BiometricPadOption['auto'],
): BiometricPadOption | null {
  // Only a missing entry gives null; whether biometrics are enabled or available is not looked at
  // here.
  if (!biometric) return null;
  const { kind } = biometric;
  const { t } = getTranslator();
  // Nothing is requested until the pad calls this, and each call asks again.
  const run = async () => biometricOutcomeOf(await unlockWithBiometric(target), biometricLabel(t, kind), t);
  return { kind, auto, episode: episodeOf(target), run };
}
