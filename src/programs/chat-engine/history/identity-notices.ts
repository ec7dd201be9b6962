// Tells the core when an account's identity key changes or is rejected, and what looks different because of it.
import { accountsIn, type Groups } from '../groups/groups';
import type { ContactChange, Directory } from '../identity/directory';
import { fingerprintOf } from '../identity/signatures';
import type { Conditions } from './conditions';
import type { Messages } from './messages';
import type { News } from './news';

export type IdentityNoticesDeps = {
  directory: Pick<Directory, 'get' | 'ids'>;
  groups: Pick<Groups, 'live'>;
  messages: Pick<Messages, 'before'>;
  conditions: Pick<Conditions, 'review'>;
  news: News;
};

/** So far back a screen may be showing a conversation's messages. */
const RECENT_MESSAGES = 200;

export function createIdentityNotices({ directory, groups, messages, conditions, news }: IdentityNoticesDeps) {
  const groupsWith = (accountId: string) =>
    groups.live().filter(({ leaves }) => accountsIn(leaves).includes(accountId));

  function announce(accountId: string, key: string, rejected: boolean) {
    const conversations = groupsWith(accountId).map(({ id }) => id);
    news.emit('event.identityChanged', { account_id: accountId, conversations, aik_fp: fingerprintOf(key), rejected });
  }

  /** Its messages carry marks (blocked, not accepted) that have just changed. */
  function showAnew(accountId: string) {
    for (const { id } of groupsWith(accountId)) {
      let seen = 0;
      for (const { sender_account_id, client_msg_id } of messages.before(id)) {
        if (sender_account_id === accountId) news.message(id, client_msg_id);
        if (++seen >= RECENT_MESSAGES) break;
      }
    }
  }

  return Object.freeze({
    showAnew,
    noteChange({ accountId, before, after }: ContactChange) {
      groupsWith(accountId).forEach(conditions.review);
      if (after.offered && after.offered.key !== before?.offered?.key) announce(accountId, after.offered.key, false);
      if (after.rejectedKey && after.rejectedKey !== before?.rejectedKey) announce(accountId, after.rejectedKey, true);
      if (before && before.key !== after.key) showAnew(accountId);
    },
    repeatRejections() {
      for (const accountId of directory.ids()) {
        const { rejectedKey } = directory.get(accountId)!;
        if (rejectedKey) announce(accountId, rejectedKey, true);
      }
    },
  });
}
