// Puts a refusal into words.
import type { Lang } from '../../../../shared/base/language';
import type { TextParams } from '../../../base/texts/text-lookup';
import { formatUntil, type SendGuardTextKey, sgText } from '../send-guard-texts';
import type { GuardCheck, SendGuardRejection } from '../send-ticket';

export function reject(
  lang: Lang,
  code: SendGuardRejection['code'],
  check: GuardCheck,
  key: Extract<SendGuardTextKey, `rej.${string}`>,
  values: TextParams = {},
  retryAt: number | null = null,
): SendGuardRejection {
  // The text gets its "until" value only when a retry time is known. A caller whose text names a
  // time must therefore pass retryAt; putting the time in values alone would leave the ticket's
  // own retryAt null.
  const message = sgText(lang, key, retryAt === null ? values : { ...values, until: formatUntil(lang, retryAt) });
  return Object.freeze({ kind: 'rejected', code, check, message, retryAt });
}
