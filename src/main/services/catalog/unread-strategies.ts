// The ways in which the catalog's services tell their unread count.
import type { UnreadStrategy } from '../../../shared/services/catalog';

// A count is a digit with more digits, dots and commas behind it, and sometimes a plus: "(99+)".
/** "(3) Site": at the very start, behind a bullet or a blank at most. */
export const titlePrefix: UnreadStrategy = { kind: 'title', pattern: '^\\W{0,4}\\((\\d[\\d.,]*)\\+?\\)' };
export const titlePrefixChats: UnreadStrategy = { ...titlePrefix, unit: 'chats' };
/** "Inbox (12) - Mail" */
export const titleAny: UnreadStrategy = { kind: 'title', pattern: '\\((\\d[\\d.,]*)\\+?\\)' };
/** "(25 unread) - Mail" */
export const titleCountWord: UnreadStrategy = {
  kind: 'title',
  pattern: '\\((\\d[\\d.,]*)\\+?(?:\\s[^()]{1,24})?\\)',
  flags: 'i',
};
/** "Element [3] | Room", but not a room's own "[3]" behind the bar. */
export const titleBracket: UnreadStrategy = { kind: 'title', pattern: '^[^|]*?\\[(\\d[\\d.,]*)\\]' };

/** A reader in the page that counts there. */
export const dom = (id: string, options: { zeroStableMs?: number } = {}): UnreadStrategy => ({
  kind: 'dom',
  id,
  ...options,
});

export const noUnread: UnreadStrategy = { kind: 'none' };
