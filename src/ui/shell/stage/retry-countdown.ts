// Counts down to the next automatic attempt to open a page.
import type { ServiceLoadError } from '../../../shared/services/runtime-state';
import { useNowWhen } from '../../texts/clocks';
import { formatDuration, secondsUntil } from '../../texts/time-format';
import { useTranslator } from '../../texts/ui-translator';

/** `text` is null when nothing is tried again by itself. */
export function useRetryCountdown({ retryAt }: Pick<ServiceLoadError, 'retryAt'>) {
  const { t, lang } = useTranslator();
  const now = useNowWhen(retryAt !== null, 1_000);
  const seconds = secondsUntil(retryAt, now);
  if (seconds === null) return { text: null, isCounting: false };
  if (seconds === 0) return { text: t('content.retrying'), isCounting: false };
  return { text: t('content.retryIn', { time: formatDuration(seconds, lang) }), isCounting: true };
}
