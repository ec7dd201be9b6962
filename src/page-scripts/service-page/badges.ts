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

/** For services that shorten thousands: "1.2K", "1k+", or "1,2 rb" in Indonesian. Elsewhere "5M" may be a time. */
export function shortBadgeNumber(element: Element | null | undefined): number | null {
  const text = element?.textContent?.trim() ?? '';
  const [, number, size] = text.match(/^(\d{1,3}(?:[.,]\d)?)\s?(k|rb|m|jt)\+?$/i) ?? [];
  if (!number || !size) return badgeNumber(element);
  const unit = /k|rb/i.test(size) ? 1_000 : 1_000_000;
  return clampUnread(Math.round(Number(number.replace(',', '.')) * unit));
}

/** Telegram shows "@" in place of the number when the person is mentioned. */
export const readTelegramBadge = (element: Element | null | undefined): number | null =>
  element?.textContent?.trim() === '@' ? 1 : shortBadgeNumber(element);
