// Cuts an unread list down to what its origin may see, whatever the executor has put into it, and says where it did.
import type { UnreadListResult } from '../../../../shared/assistant/command-results';

/** `withheld` are the services whose chats were asked for, and may not be read. */
export const filterUnreadChats = (
  list: UnreadListResult,
  allowed: ReadonlySet<string>,
  withheld: ReadonlySet<string>,
): UnreadListResult => ({
  ...list,
  services: list.services.map((entry) => {
    if (allowed.has(entry.account)) return entry;
    const { chats: _chats, ...withoutChats } = entry;
    return withheld.has(entry.account) ? { chats_skipped: 'permission', ...withoutChats } : withoutChats;
  }),
});

export function dropUnreadAccounts(list: UnreadListResult, excluded: readonly string[]): UnreadListResult {
  const services = list.services.filter(({ account }) => !excluded.includes(account));
  if (services.length === list.services.length) return list;
  return { total: services.reduce((sum, { unread }) => sum + unread, 0), services };
}
