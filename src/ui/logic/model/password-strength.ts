// How hard a new password is to guess. It only informs, and forbids nothing.
import { isWeakPinPattern, PASSWORD_MIN_CHARS } from '../../../shared/privacy/lock-rules';

const COMMON_PASSWORDS = new Set([
  ...['password', 'password1', 'passw0rd', 'iloveyou', 'welcome1', 'admin123', 'abc12345', 'qwerty', 'qwerty123'],
  ...['qwertyuiop', 'asdfghjkl', '1q2w3e4r', 'rahasia', 'katasandi', 'indonesia'],
]);
const CHARACTER_CLASSES = [/[a-z]/, /[A-Z]/, /[0-9]/, /[^a-zA-Z0-9]/];

export function passwordStrengthScore(secret: string): 0 | 1 | 2 | 3 | 4 {
  const isDigitRun = /^[0-9]+$/.test(secret) && isWeakPinPattern(secret);
  if (new Set(secret).size <= 1 || isDigitRun || COMMON_PASSWORDS.has(secret.toLowerCase())) return 0;
  const { length } = [...secret];
  const classes = CHARACTER_CLASSES.filter((pattern) => pattern.test(secret)).length;
  if (length >= 20 && classes >= 3) return 4;
  if (length >= 24 || (length >= 12 && classes >= 3)) return 3;
  if (length >= 9 && classes >= 2) return 2;
  return length >= PASSWORD_MIN_CHARS ? 1 : 0;
}
