// Keeps track of whether an unread count counts chats or messages.
import type { UnreadStrategy, UnreadUnit } from '../../../shared/services/catalog';

export const titleUnreadUnit = (strategy: UnreadStrategy): UnreadUnit | null =>
  (strategy.kind === 'title' && strategy.unit) || null;

/** The unit to store beside a new count; undefined leaves a field that never held one absent. */
export const nextUnreadUnit = (
  stored: UnreadUnit | null | undefined,
  read: UnreadUnit | null,
): UnreadUnit | null | undefined => read ?? (stored ? null : undefined);
