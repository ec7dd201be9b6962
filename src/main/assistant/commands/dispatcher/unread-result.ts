// Cuts an unread list down to what its origin may see, whatever the executor has put into it.
import type { UnreadListResult } from '../../../../shared/assistant/command-results';

export const filterUnreadChats = (list: UnreadListResult, allowed: ReadonlySet<string>): UnreadListResult => ({
  ...list,
  services: list.services.map((entry) => {
    if (allowed.has(entry.account)) return entry;
    const { chats: _chats, chats_missing: _missing, ...withoutChats } = entry;
    return withoutChats;
  }),
});

export function dropUnreadAccounts(list: UnreadListResult, excluded: readonly string[]): UnreadListResult {
  const services = list.services.filter(({ account }) => !excluded.includes(account));
  if (services.length === list.services.length) return list;
  return { total: services.reduce((sum, { unread }) => sum + unread, 0), services };
}
