// The errors that callers get who wait for a service's page.
import { CoreError } from '../../../../shared/base/core-error';
import type { Lang } from '../../../../shared/base/language';
import { type TextKey, t } from '../../../base/texts/texts';

const TEXTS = {
  service_not_found: 'err.notFound',
  service_disabled: 'err.disabled',
  unknown_type: 'load.unknownType',
  timeout: 'err.timeout',
  load_failed: 'err.loadFailed',
  crashed: 'err.crashed',
  removed: 'err.removed',
  off_host: 'err.offHost',
  not_ready: 'err.notReady',
} satisfies Record<string, TextKey>;
export type ViewErrorCode = keyof typeof TEXTS;

export const viewError = (code: ViewErrorCode, lang: Lang) => new CoreError(code, t(lang, TEXTS[code]));
