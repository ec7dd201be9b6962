// Turns whatever is wrong with a profile's input into the error that the user reads.
import { CoreError, isCoreError } from '../../../../shared/base/core-error';
import { errName } from '../../../../shared/base/error-name';
import type { Lang } from '../../../../shared/base/language';
import type { Logger } from '../../../base/logging/log';
import { nt } from '../errors/network-texts';
import { ProfileValidationError } from './profile-validation-error';
import { SecretVaultError } from './secret-vault';
import { wireguardIssueMessage } from './wireguard-issue';

export function refusalOf(error: unknown, lang: Lang, log: Pick<Logger, 'error'>): CoreError {
  const invalid = (message: string) => new CoreError('invalid_argument', message);
  if (isCoreError(error)) return error;
  if (error instanceof SecretVaultError) {
    return invalid(nt(lang, error.reason === 'unavailable' ? 'val.secureStorage' : 'net.secretsUnreadable'));
  }
  if (error instanceof ProfileValidationError) {
    const { key, params, wireguardIssue } = error;
    if (key === 'val.notFound') return new CoreError('not_found', nt(lang, key));
    return invalid(wireguardIssue ? wireguardIssueMessage(wireguardIssue, lang) : nt(lang, key, params));
  }
  log.error('validasi profil jaringan gagal tak terduga', { err: errName(error) });
  return invalid(nt(lang, 'val.invalid'));
}
