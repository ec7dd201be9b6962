// Rates a new password while it is typed.
import { passwordStrengthScore } from '../../logic/model/password-strength';
import { useTranslator } from '../../texts/ui-translator';
import { PasswordStrengthMeter } from './password-strength-meter';

const WORDS = ['veryWeak', 'weak', 'fair', 'strong', 'veryStrong'] as const;

export function PasswordStrength({ secret }: { secret: string }) {
  const { t } = useTranslator();
  const score = passwordStrengthScore(secret);
  const label = t('privacy.strength.label', { strength: t(`privacy.strength.${WORDS[score]}`) });
  return <PasswordStrengthMeter score={score} label={label} active={secret !== ''} />;
}
