// What the user does to conversations and their members. Each operation is one step, begun after catching up.

import { RELAY_LIMITS } from '../../../shared/chat/relay-protocol';
import { detailOf, EngineError, forbidden, ignoreRefusal, invalidArgument } from '../engine-error';
import type { Conversations } from '../history/conversations';
import type { Directory } from '../identity/directory';
import type { OwnDevice } from '../identity/own-device';
import { newId } from '../identity/signatures';
import type { Charter } from './contents';
import { accountsIn, type Group, type Groups, newGroup, peerIn } from './groups';
import type { Inbox } from './inbox';
import type { Claimed, KeyPackages } from './key-packages';
import { foundGroup, leavesOf } from './mls';
import type { Outbox } from './outbox';
import type { Poster } from './poster';
import { isCreator } from './roster-rules';
import type { Upkeep } from './upkeep';

export type MembershipDeps = {
  accountId: string;
  own: Pick<OwnDevice, 'require'>;
  directory: Pick<Directory, 'get' | 'watch'>;
  groups: Groups;
  conversations: Pick<Conversations, 'get'>;
  keyPackages: Pick<KeyPackages, 'claim'>;
  inbox: Inbox;
  outbox: Pick<Outbox, 'waitingConversations'>;
  poster: Poster;
  upkeep: Pick<Upkeep, 'persist' | 'settle'>;
};
type Founding = {
  kind: Charter['kind'];
  guestIds: string[];
  title: string | null;
  replaces: string | null;
  isRecreated: boolean;
};

export function createMembership(deps: MembershipDeps) {
  const { accountId: ownId, own, directory, groups, conversations, keyPackages, inbox, outbox, poster, upkeep } = deps;

  const directWith = (peerId: string) => groups.live().find(({ charter }) => peerIn(charter, ownId) === peerId);
  const isWhole = (group: Group) => groups.conditionOf(group).state !== 'broken';

  /** At least one device of each guest, or it throws. */
  async function invite(id: string, kind: Charter['kind'], guestIds: string[], alsoOwn = false): Promise<Claimed[]> {
    await directory.watch(guestIds);
    // The title would go to a key that the user has not accepted. A direct conversation has none, and opens on hold.
    if (kind === 'group' && guestIds.some((guestId) => directory.get(guestId)?.offered)) {
      throw new EngineError('conversation_blocked', { detail: 'identity_changed' });
    }
    const wanted = [...guestIds, ...(alsoOwn ? [ownId] : [])]
      .flatMap((accountId) => {
        const contact = directory.get(accountId);
        return ((contact?.offered ?? contact)?.list?.devices ?? []).map((device) => ({
          accountId,
          deviceId: device.id,
        }));
      })
      .filter(({ deviceId }) => deviceId !== own.require().certificate.deviceId);
    if (wanted.length >= RELAY_LIMITS.groupDevices) throw new EngineError('quota_exceeded');
    const claimed = await keyPackages.claim(id, wanted);
    if (guestIds.every((guestId) => claimed.some(({ certificate }) => certificate.accountId === guestId)))
      return claimed;
    throw new EngineError('no_key_packages');
  }

  /** The relay may have this one, though its answer was lost. Whoever asks for the same again gets no second one. */
  let unanswered: { id: string; wish: string } | null = null;

  async function found(founding: Founding) {
    const wish = JSON.stringify(founding);
    const earlier = groups.live().find(({ id }) => id === unanswered?.id && wish === unanswered.wish);
    unanswered = null;
    if (earlier) return earlier.id;

    const { kind, guestIds, title, replaces, isRecreated } = founding;
    const id = newId();
    const add = await invite(id, kind, guestIds, true);
    const guestId = kind === 'direct' ? guestIds[0]! : null;
    const charter = {
      kind,
      creatorId: ownId,
      creatorKey: own.require().certificate.identityKey,
      guestId,
      isRecreated,
      createdAt: Date.now(),
    };
    const state = await foundGroup(id, own.require(), charter);
    const group = newGroup(id, charter, leavesOf(state));
    groups.save(group, state);
    try {
      await poster.commit(group, { add, remove: [], title, opening: { peerId: guestId, replaces } });
      return id;
    } catch (error) {
      if (error instanceof EngineError && error.kind === 'not_connected') unanswered = { id, wish };
      if (detailOf(error) !== 'direct_exists') throw error;
      await inbox.catchUp();
      groups.dropUnopened();
      const theirs = directWith(guestId!);
      if (theirs && theirs.id !== replaces) return theirs.id;
      // Another device of this account is in it, and has not brought this one in yet.
      throw new EngineError('busy', { detail: 'conversation_joining' });
    }
  }

  function requireGroup(id: string) {
    if (groups.require(id).charter.kind === 'direct') throw forbidden('direct_conversation');
  }

  /** Each attempt begins with a group that is in order. */
  const change = (id: string, attempt: (group: Group) => Promise<boolean>) =>
    upkeep.persist(id, async () => {
      await upkeep.settle(id, true);
      return attempt(groups.requireActive(id));
    });

  const leave = (id: string) => upkeep.persist(id, async (group) => Boolean(group.end) || poster.leave(group));

  return Object.freeze({
    findDirect(peerId: string) {
      const group = directWith(peerId);
      return group && isWhole(group) ? group.id : null;
    },
    async create(kind: Charter['kind'], accountIds: string[], title: string | null) {
      const guestIds = [...new Set(accountIds)].filter((id) => id !== ownId);
      if (guestIds.length === 0 || (kind === 'direct' && guestIds.length > 1)) throw invalidArgument('accounts');
      if (kind === 'group') return found({ kind, guestIds, title, replaces: null, isRecreated: false });
      const earlier = directWith(guestIds[0]!);
      if (earlier && isWhole(earlier)) return earlier.id;
      return found({ kind, guestIds, title: null, replaces: earlier?.id ?? null, isRecreated: Boolean(earlier) });
    },
    async recreate(id: string, excludedIds: string[]) {
      const { charter, leaves, leaving, end } = groups.require(id);
      const { kind } = charter;
      if (end) throw new EngineError('left');
      const guestIds = (kind === 'direct' ? [peerIn(charter, ownId)!] : accountsIn(leaves)).filter(
        (guestId) => ![ownId, ...leaving, ...excludedIds].includes(guestId),
      );
      if (kind === 'direct' && guestIds.length === 0) throw invalidArgument('exclude_accounts');
      const freshId = await found({
        kind,
        guestIds,
        title: conversations.get(id)?.title ?? null,
        replaces: id,
        isRecreated: true,
      });
      if (kind === 'group') await leave(id).catch(ignoreRefusal);
      return freshId;
    },
    async addMembers(id: string, accountIds: string[]) {
      requireGroup(id);
      await change(id, async (group) => {
        const guestIds = [...new Set(accountIds)].filter((guestId) => !accountsIn(group.leaves).includes(guestId));
        return guestIds.length === 0 || poster.commit(group, { add: await invite(id, 'group', guestIds), remove: [] });
      });
    },
    async removeAccount(id: string, accountId: string) {
      requireGroup(id);
      if (accountId === ownId) throw invalidArgument('account_id');
      // Also while it is on hold: removing the one whose key has changed is a way out.
      await upkeep.persist(id, async () => {
        await upkeep.settle(id, false);
        const group = groups.require(id);
        if (group.end || group.problem) groups.requireActive(id);
        if (!isCreator(group.charter, own.require().certificate)) throw forbidden('remove_not_admin');
        const remove = group.leaves.filter((leaf) => leaf.accountId === accountId);
        return remove.length === 0 || poster.commit(group, { add: [], remove });
      });
    },
    async leave(id: string) {
      requireGroup(id);
      // Last words first.
      await upkeep.persist(id, async () => {
        if (!outbox.waitingConversations().includes(id)) return true;
        await upkeep.settle(id, true);
        const group = groups.require(id);
        if (groups.conditionOf(group).state !== 'active') return true;
        await poster.sendBatch(group);
        return false;
      });
      await leave(id);
    },
  });
}
