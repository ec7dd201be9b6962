// What reading a group's entries brings to light. The history takes it down together with the group's new state.
import type { HvChatIntegrityWarning, HvChatMessageView } from '../../../shared/chat/chat-records';
import type { Certificate } from '../identity/certificates';
import type { Content } from './contents';
import { accountsIn, type Group } from './groups';
import type { Leaf } from './mls';

export type SystemNote = NonNullable<HvChatMessageView['system']>;
export type Warning = Omit<HvChatIntegrityWarning, 'at_ms'>;
export type Author = Pick<Certificate, 'accountId' | 'deviceId'>;

export type Happening =
  | { type: 'joined'; title: string | null; spentRef: string | null }
  /** The device has come back with fresh keys. */
  | { type: 'returned' }
  /** Another one has. What was said meanwhile it does not know. */
  | { type: 'member_returned'; deviceId: string }
  | { type: 'content'; sender: Certificate; content: Content; sentAt: number }
  /** The relay has placed an own message. */
  | { type: 'placed'; postId: string }
  | { type: 'note'; note: SystemNote; author: Author }
  | { type: 'warning'; warning: Warning }
  | { type: 'undecryptable' };

export const openingNotes = ({ charter }: Group): SystemNote[] =>
  charter.isRecreated || charter.kind === 'group'
    ? [{ type: charter.isRecreated ? 'group_recreated' : 'group_created', actor_account_id: charter.creatorId }]
    : [];

/** A commit as people see it. Devices that come and go under the same identity are no news. */
export function describeCommit({ leaves: before, leaving }: Group, after: Leaf[], actorId: string): SystemNote[] {
  const keysOf = (leaves: Leaf[], id: string) =>
    leaves.filter(({ accountId }) => accountId === id).map(({ identityKey }) => identityKey);
  return accountsIn([...before, ...after]).flatMap((id): SystemNote[] => {
    const [oldKeys, newKeys] = [keysOf(before, id), keysOf(after, id)];
    const who = { account_id: id, actor_account_id: actorId };
    if (oldKeys.length === 0) return [{ type: 'member_added', ...who }];
    if (newKeys.length === 0)
      return [leaving.includes(id) ? { type: 'member_left', account_id: id } : { type: 'member_removed', ...who }];
    if (newKeys.some((key) => oldKeys.includes(key))) return [];
    return (['member_removed', 'member_added'] as const).map((type) => ({ type, ...who, reason: 'identity_reset' }));
  });
}
