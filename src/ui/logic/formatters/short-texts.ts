// Small texts that many screens show.
import { clipCodePoints } from '../../../shared/base/cut-text';

/** What a badge says: nothing, the count, or "99+". */
export function unreadCountText(count: number): string {
  if (!Number.isFinite(count) || count <= 0) return '';
  return count > 99 ? '99+' : String(Math.floor(count));
}

const startsInsideCharacter = (text: string) => /^[\uDC00-\uDFFF]/.test(text);

/** Keeps the beginning and the end of a long text: "report…2024.pdf". */
export function middleEllipsis(text: string, maxLength: number): string {
  if (text.length <= maxLength) return text;
  const kept = Math.max(2, maxLength - 1);
  const end = text.slice(text.length - Math.floor(kept / 2));
  return `${clipCodePoints(text, Math.ceil(kept / 2))}…${startsInsideCharacter(end) ? end.slice(1) : end}`;
}
