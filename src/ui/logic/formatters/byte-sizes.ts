// Sizes of files and of traffic, in the language of the page.
import type { Lang } from '../../../shared/base/language';
import { numberFormat } from '../../texts/formatters';
import { localeOf } from '../../texts/translator';

const UNITS = ['B', 'KB', 'MB', 'GB', 'TB'];

const format = (value: number, maximumFractionDigits: number, lang: Lang) =>
  numberFormat(localeOf(lang), { maximumFractionDigits }).format(value);

function inUnits(bytes: number, lang: Lang, decimalsOf: (value: number) => number): string {
  if (!Number.isFinite(bytes) || bytes <= 0) return `0 ${UNITS[0]}`;
  let value = bytes;
  let unit = 0;
  for (; value >= 1_024 && unit < UNITS.length - 1; unit++) value /= 1_024;
  return `${format(value, unit === 0 ? 0 : decimalsOf(value), lang)} ${UNITS[unit]}`;
}

/** For amounts that are read once: "12.3 MB". */
export const formatBytes = (bytes: number, lang: Lang) => inUnits(bytes, lang, () => 1);

/** For amounts that change while one looks, where a decimal would only flicker: "12 MB", but "1.5 MB". */
export const formatByteCount = (bytes: number, lang: Lang) => inUnits(bytes, lang, (value) => (value >= 10 ? 0 : 1));
