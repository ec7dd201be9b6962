// Who belongs in a group, who may remove whom, and whether anything may be sent to it as it is.
import type { HvChatConversationView } from '../../../shared/chat/chat-records';
import type { Certificate } from '../identity/certificates';
import { type Contact, decideStanding, isDropped } from '../identity/trust-rules';
import type { Charter } from './contents';
import type { Group } from './groups';
import type { Leaf } from './mls';

type Roster = Pick<Group, 'charter' | 'leaves' | 'leaving'>;
type ContactOf = (accountId: string) => Contact | null;
export type Condition = Pick<HvChatConversationView, 'state' | 'problem'>;

export const isCreator = ({ creatorId, creatorKey }: Charter, { accountId, identityKey }: Certificate) =>
  accountId === creatorId && identityKey === creatorKey;

/** Anybody may remove those who left and devices that their account has dropped. Others only a group's creator. */
export function mayRemove({ charter, leaving }: Roster, committer: Certificate, leaf: Leaf, contactOf: ContactOf) {
  if (leaving.includes(leaf.accountId) || isDropped(leaf, contactOf(leaf.accountId))) return true;
  return charter.kind === 'group' && isCreator(charter, committer);
}

/** A direct conversation holds its two accounts and no other; no device has two leaves. */
export function isSoundRoster({ kind, creatorId, guestId }: Charter, leaves: Leaf[], maxDevices: number) {
  if (leaves.length > maxDevices || new Set(leaves.map(({ deviceId }) => deviceId)).size < leaves.length) return false;
  if (kind === 'group') return true;
  return (
    guestId !== null &&
    guestId !== creatorId &&
    leaves.every(({ accountId }) => accountId === creatorId || accountId === guestId)
  );
}

export function decideCondition(
  group: Roster & Pick<Group, 'end' | 'problem' | 'isOldCopy'>,
  contactOf: ContactOf,
): Condition {
  if (group.end) return { state: group.end, problem: null };
  if (group.problem) return { state: 'broken', problem: group.problem };
  if (group.isOldCopy) return { state: 'blocked_roster', problem: 'roster_changing' };

  const staying = group.leaves.filter(({ accountId }) => !group.leaving.includes(accountId));
  const standingOf = (leaf: Leaf) => decideStanding(leaf, contactOf(leaf.accountId));
  if (staying.some(({ accountId }) => contactOf(accountId)?.offered))
    return { state: 'blocked_identity', problem: 'identity_changed' };

  // After an identity reset only the creator brings the new device in.
  const hasCreator = staying.some((leaf) => isCreator(group.charter, leaf) && standingOf(leaf) !== 'old_key');
  if (!hasCreator && staying.some((leaf) => standingOf(leaf) === 'old_key'))
    return { state: 'broken', problem: 'identity_reset' };

  // The peer's old devices were removed, and no new one could be added. What was sent here would reach nobody.
  if (group.charter.kind === 'direct' && new Set(staying.map(({ accountId }) => accountId)).size < 2)
    return { state: 'broken', problem: 'identity_reset' };

  const isSettled = group.leaving.length === 0 && staying.every((leaf) => standingOf(leaf) === 'listed');
  return isSettled ? { state: 'active', problem: null } : { state: 'blocked_roster', problem: 'roster_changing' };
}

/** What this device should commit so that the group holds its members' listed devices, and no others. */
export function decideUpkeep({ charter, leaves, leaving }: Roster, self: Certificate, contactOf: ContactOf) {
  const remove: Leaf[] = [];
  const accountIds = new Set<string>();
  for (const leaf of leaves) {
    const contact = contactOf(leaf.accountId);
    const standing = decideStanding(leaf, contact);
    if (leaving.includes(leaf.accountId) || standing === 'stranger') remove.push(leaf);
    else if (!contact?.offered && (standing !== 'old_key' || isCreator(charter, self))) {
      accountIds.add(leaf.accountId);
      if (standing === 'revoked' || standing === 'old_key') remove.push(leaf);
    }
  }
  const present = new Set(leaves.map(({ deviceId }) => deviceId));
  const missing = [...accountIds].flatMap((accountId) =>
    (contactOf(accountId)?.list?.devices ?? [])
      .filter(({ id }) => !present.has(id))
      .map(({ id }) => ({ accountId, deviceId: id })),
  );
  return { remove: remove.filter(({ deviceId }) => deviceId !== self.deviceId), missing };
}
