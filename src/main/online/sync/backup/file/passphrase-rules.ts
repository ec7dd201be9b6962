// Which passphrases may protect a backup. One with network secrets asks for more.
import { BACKUP_PASSWORD_MIN, type BackupExportOptions } from '../../../../../shared/online/backup';
import type { SyncTextKey } from '../../sync-texts';

/**
 * Grades a passphrase by what the backup contains. checkPassphrase settles presence and minimum
 * length, and calls weakSecretPassphrase only if network secrets are included; that one also turns
 * down common choices, a single repeated character and runs of digits.
 */
const MIN_SECRET_BACKUP_PASSPHRASE = 10;
const COMMON_PASSPHRASES: ReadonlySet<string> = new Set(
  `password password1 password12 password123 password1234 passw0rd123 p@ssword123 mypassword
  qwertyuiop qwerty123 qwerty1234 qwerty123456 asdfghjkl 1q2w3e4r5t 1qaz2wsx3edc abcdefghij abcd123456
  iloveyou iloveyou123 letmein123 welcome123 administrator admin12345 changeme123
  katasandi katasandi123 rahasia123 indonesia indonesia123 bismillah bismillah123 sayangkamu halvana123`.split(/\s+/),
);

/**
 * The first two digits set the direction, and each later digit must follow its predecessor. Rising
 * runs wrap from 9 to 0, so 1234567890 matches; falling ones do not, so 9876543210 matches but
 * 2109876543 does not.
 */
function isDigitRun(text: string): boolean {
  if (!/^\d{2,}$/.test(text)) return false;
  const digits = [...text].map(Number);
  const step = digits[1]! - digits[0]!;
  const follows = (digit: number, before: number) => digit === (step === 1 ? (before + 1) % 10 : before - 1);
  return Math.abs(step) === 1 && digits.slice(1).every((digit, index) => follows(digit, digits[index]!));
}

export function weakSecretPassphrase(passphrase: string): boolean {
  const normalized = passphrase.normalize('NFC');
  if ([...normalized].length < MIN_SECRET_BACKUP_PASSPHRASE) return true;
  // Case and spaces are dropped for the comparisons but not for the length: "Password 123" is long
  // enough with 12 characters, and is then found as password123.
  const flat = normalized.toLowerCase().replace(/\s/g, '');
  return COMMON_PASSPHRASES.has(flat) || new Set(flat).size <= 1 || isDigitRun(flat);
}

/** Answers the refusal, if there is one. */
export function checkPassphrase({ passphrase, includeNetworkSecrets }: BackupExportOptions): SyncTextKey | null {
  if (includeNetworkSecrets && !passphrase) return 'backup.err.secretsNeedPassphrase';
  if (passphrase === null) return null;
  if (passphrase.length < BACKUP_PASSWORD_MIN) return 'backup.err.weakPassphrase';
  return includeNetworkSecrets && weakSecretPassphrase(passphrase) ? 'backup.err.weakPassphraseSecrets' : null;
}
