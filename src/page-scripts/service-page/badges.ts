// Reads the number on an unread badge.
import { clampUnread, MAX_UNREAD } from '../../shared/services/title-unread';

const MAX_BADGE_CHARS = 8;

/** "1.234" and "1,234" are thousands, "99+" is 99. */
export function parseCount(text: string): number {
  const digits = text.replace(/\D/g, '');
  return digits.length > 7 ? MAX_UNREAD : clampUnread(Number(digits));
}

export function badgeNumber(element: Element | null | undefined): number | null {
  const text = element?.textContent?.trim() ?? '';
  return text.length <= MAX_BADGE_CHARS && /^\d[\d.,]*\+?$/.test(text) ? parseCount(text) : null;
}

/** Telegram shortens thousands to "1.2K", and shows "@" in place of the number when the person is mentioned. */
export function readTelegramBadge(element: Element | null | undefined): number | null {
  const text = element?.textContent?.trim() ?? '';
  if (text === '@') return 1;
  const [, number, size] = text.match(/^(\d{1,3}(?:[.,]\d)?)([KM])$/) ?? [];
  if (!number) return badgeNumber(element);
  return Math.round(Number(number.replace(',', '.')) * (size === 'K' ? 1_000 : 1_000_000));
}
