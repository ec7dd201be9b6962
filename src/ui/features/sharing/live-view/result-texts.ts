// Why a change of live view was refused, in words.

import { toast } from '../../../logic/toasts/toast-queue';
import { formatCountdown } from '../../../texts/time-format';
import type { LiveViewFailure } from './live-view-actions';
import { getLiveViewTranslator, type LiveViewTranslator } from './live-view-translator';

/**
 * Turns a failure from the live view actions into a sentence, and toastFailure shows that sentence
 * under a title. Thrown errors get a general text with their detail in brackets; refusals get the
 * text of their reason.
 */
export function liveViewPinResultText(
  { reason, retryAt, detail }: LiveViewFailure,
  { t, lang }: LiveViewTranslator,
  now = Date.now(),
): string {
  if (reason === 'error') return detail ? `${t('results.generic')} (${detail})` : t('results.generic');
  // Without a countdown to show, the word for soon fills the gap.
  return t(`results.${reason}`, { time: formatCountdown(retryAt, now, lang) || t('results.soon') });
}

export const toastFailure = (title: string, failure: LiveViewFailure) =>
  toast.error(title, undefined, { description: liveViewPinResultText(failure, getLiveViewTranslator()) });
