// What the list says about a download below its name.
import type { DownloadItem } from '../../../../shared/services/download-item';
import { formatByteCount, formatBytes } from '../../../logic/formatters/byte-sizes';
import { isDownloadActive } from '../../../logic/formatters/downloads';
import type { Dictionary } from '../../../texts/id/dictionary';
import { formatTimeOrDate } from '../../../texts/time-format';
import type { Translator } from '../../../texts/translator';

/** How it is doing and how large it is. */
export function downloadStateText({ t, lang }: Translator<Dictionary>, item: DownloadItem): string {
  const { state, receivedBytes, totalBytes, cancelReason } = item;
  if (isDownloadActive(item)) {
    const received = formatByteCount(receivedBytes, lang);
    const size =
      totalBytes > 0 ? t('downloads.progress', { received, total: formatByteCount(totalBytes, lang) }) : received;
    return `${t(`downloads.state.${state}`)} · ${size}`;
  }
  if (state === 'completed') return formatBytes(Math.max(receivedBytes, totalBytes), lang);
  if (state === 'cancelled' && cancelReason === 'not_visible') return t('downloads.cancelledNotVisible');
  return t(`downloads.state.${state}`);
}

/** Where it came from and when it ended, as far as that is known. */
export function downloadDetailText(
  { t, lang }: Translator<Dictionary>,
  item: DownloadItem,
  serviceName: string | undefined,
  now: number,
): string {
  const source = item.sourceHost ? t('downloads.from', { host: item.sourceHost }) : serviceName;
  const end = !isDownloadActive(item) && formatTimeOrDate(item.finishedAt, now, lang);
  return [source, end].filter(Boolean).join(' · ');
}
