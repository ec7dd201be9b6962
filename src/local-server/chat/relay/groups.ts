// The order of things in each conversation: one `seq` after the other, and one commit for each epoch.
import { randomBytes } from 'node:crypto';
import type { RelayParams } from '../../../shared/chat/relay-protocol';
import type { Frame } from '../../frame/frame';
import type { Identities } from './identities';
import type { Inboxes, NewEntry } from './inboxes';
import { refused } from './relay-refusal';

/**
 * Orders what happens in each conversation and hands it to the inboxes of the devices in it. Each
 * entry takes the next `seq` of its group, and each commit or comeback also begins the next epoch.
 * A sender must be a member device, and in most calls must also name the current epoch, so of two
 * commits made for the same epoch the second is refused as stale. Members are devices, though
 * leaving takes out all those of an account. Receivers are worked out before members change, so
 * that those who go still hear of it.
 */
export type Sender = { chatId: string; deviceId: string };
type Group = {
  id: string;
  creatorId: string;
  /** Both accounts of a direct conversation. */
  pair: string | null;
  /**
   * Starts at 0 and rises by one in `beginEpoch` alone.
   */
  epoch: number;
  /**
   * The last `seq` given out. It is 0 until the first entry, which gets 1.
   */
  lastSeq: number;
  /** Who has not seen this may not post: it was a leave, or a title that new members must be told. */
  barrierSeq: number;
};
type Place = Pick<RelayParams<'post'>, 'conversationId' | 'epoch' | 'seenSeq'>;
export type GroupsDeps = {
  identities: Pick<Identities, 'ownerOf'>;
  inboxes: Inboxes;
  /** May the first account bring the second into a conversation? */
  mayInvite: (chatId: string, guestId: string) => boolean;
};

export function createGroups({ database, clock }: Frame, { identities, inboxes, mayInvite }: GroupsDeps) {
  database.migrate('chat_groups', [
    `CREATE TABLE chat_groups (
      id TEXT PRIMARY KEY, creatorId TEXT NOT NULL, pair TEXT UNIQUE, epoch INTEGER NOT NULL DEFAULT 0,
      lastSeq INTEGER NOT NULL DEFAULT 0, barrierSeq INTEGER NOT NULL DEFAULT 0);
    CREATE TABLE chat_members (
      groupId TEXT REFERENCES chat_groups ON DELETE CASCADE, deviceId TEXT, chatId TEXT NOT NULL,
      PRIMARY KEY (groupId, deviceId)) WITHOUT ROWID;
    CREATE INDEX chat_members_of ON chat_members (chatId)`,
    `CREATE TABLE chat_ways_back (
      groupId TEXT PRIMARY KEY REFERENCES chat_groups ON DELETE CASCADE, accountId TEXT NOT NULL,
      wayBack TEXT NOT NULL)`,
  ]);

  const find = (id: string) => database.get<Group>('SELECT * FROM chat_groups WHERE id = ?', id);
  // Members and the way back go along through the ON DELETE CASCADE of their tables.
  const remove = (id: string) => void database.run('DELETE FROM chat_groups WHERE id = ?', id);
  const membersOf = (id: string) =>
    database.all<Sender>('SELECT deviceId, chatId FROM chat_members WHERE groupId = ?', id);
  /** An ended device keeps its leaf until a member commits, but gets nothing from the moment it ended. */
  const listedOf = (id: string) => membersOf(id).filter(({ deviceId }) => identities.ownerOf(deviceId));
  const devicesOf = (members: Sender[]) => members.map(({ deviceId }) => deviceId);

  // Membership is that of the device, not of its account. A device that was taken out gets
  // `stale`, while `unknown_group` means that the conversation does not exist.
  function findOwn({ deviceId }: Sender, id: string) {
    const group = find(id);
    if (!group) throw refused('unknown_group');
    if (!devicesOf(membersOf(id)).includes(deviceId)) throw refused('stale');
    return group;
  }

  function checkIsCurrent(group: Group, { epoch, seenSeq }: Place) {
    // With a barrier at 7, a sender who has seen 6 is refused and one who has seen 7 may go on,
    // even if ordinary messages 8 and 9 have come since.
    if (epoch !== group.epoch || seenSeq < group.barrierSeq) throw refused('stale');
  }

  function nextEntry(
    id: string,
    { chatId, deviceId }: Sender,
    content: Pick<NewEntry, 'kind' | 'postId' | 'data'>,
  ): NewEntry {
    // Counts up and reads in one statement, so no two entries share a number. The group must
    // exist, which the callers have made sure of.
    const { seq } = database.get<{ seq: number }>(
      'UPDATE chat_groups SET lastSeq = lastSeq + 1 WHERE id = ? RETURNING lastSeq AS seq',
      id,
    )!;
    return { conversationId: id, seq, timeMs: clock.now(), accountId: chatId, deviceId, members: null, ...content };
  }

  /** It leads into one epoch only. */
  function keepWayBack(id: string, { chatId }: Sender, wayBack: string | undefined) {
    // `beginEpoch` comes through here each time, so a commit without a way back deletes the old
    // one, which would lead into an epoch that is over.
    if (wayBack) database.run('REPLACE INTO chat_ways_back VALUES (?, ?, ?)', id, chatId, wayBack);
    else database.run('DELETE FROM chat_ways_back WHERE groupId = ?', id);
  }

  function beginEpoch(
    id: string,
    sender: Sender,
    { postId, data, wayBack }: Pick<RelayParams<'commit'>, 'postId' | 'data' | 'wayBack'>,
  ): NewEntry {
    database.run('UPDATE chat_groups SET epoch = epoch + 1 WHERE id = ?', id);
    keepWayBack(id, sender, wayBack);
    // Read after `changeMembers` has run, so the entry names the members of the new epoch.
    return { ...nextEntry(id, sender, { kind: 'commit', postId, data }), members: devicesOf(membersOf(id)) };
  }

  // Call it after the entry in question has got its `seq`, or the barrier would lie before that
  // entry.
  const raiseBarrier = (id: string) => database.run('UPDATE chat_groups SET barrierSeq = lastSeq WHERE id = ?', id);

  function open(sender: Sender, id: string, { peerId, replaces }: NonNullable<RelayParams<'commit'>['opening']>) {
    if (find(id)) throw refused('stale');
    // Sorted, so that both sides come to the same pair: `b` writing to `a` gives `a b`, as does
    // `a` writing to `b`. A null pair finds no earlier group, because in SQL nothing equals NULL.
    const pair = peerId && [sender.chatId, peerId].sort().join(' ');
    const earlier = database.get<Group>('SELECT * FROM chat_groups WHERE pair = ?', pair);
    if (earlier) {
      // An earlier direct conversation gives way if the sender has no listed device in it, or
      // names it in `replaces`. It must be gone before the insert, as `pair` is unique.
      const isStillIn = listedOf(earlier.id).some(({ chatId }) => chatId === sender.chatId);
      if (isStillIn && earlier.id !== replaces) throw refused('direct_exists');
      remove(earlier.id);
    }
    database.insert('chat_groups', { id, creatorId: sender.chatId, pair });
    database.insert('chat_members', { groupId: id, ...sender });
  }

  // Permission is asked only for accounts that are new here. Further devices of the sender or of a
  // present member need none.
  function mayAdd(sender: Sender, id: string, guestId: string) {
    return (
      guestId === sender.chatId ||
      membersOf(id).some(({ chatId }) => chatId === guestId) ||
      mayInvite(sender.chatId, guestId)
    );
  }

  // `deviceIds` is the whole membership as it should be, not a difference. From a and b, the list
  // a and c adds c and removes b. The ids added are returned, for their welcome.
  function changeMembers(sender: Sender, group: Group, deviceIds: string[]) {
    const before = membersOf(group.id);
    const added = [...new Set(deviceIds)].filter((id) => !devicesOf(before).includes(id));
    for (const deviceId of added) {
      const chatId = identities.ownerOf(deviceId);
      const fitsIn = chatId && (group.pair?.includes(chatId) ?? true) && mayAdd(sender, group.id, chatId);
      if (!fitsIn) throw refused('no_key_packages');
      database.insert('chat_members', { groupId: group.id, deviceId, chatId });
    }
    for (const { deviceId } of before.filter(({ deviceId }) => !deviceIds.includes(deviceId))) {
      // Any member may clear away an ended device. One that is still listed can be removed only by
      // the creator, and never in a direct conversation. Nobody can drop the device they are
      // sending from.
      const mayRemove = !identities.ownerOf(deviceId) || (sender.chatId === group.creatorId && !group.pair);
      if (!mayRemove || deviceId === sender.deviceId) throw refused('remove_not_admin');
      database.run('DELETE FROM chat_members WHERE groupId = ? AND deviceId = ?', group.id, deviceId);
    }
    return added;
  }

  function depart(sender: Sender, id: string, postId: string, data: string | null) {
    // Sent before the members are deleted, so the account's own devices hear of the leave too. If
    // `lastSeq` was 7, the leave gets 8 and the barrier rises to 8, so nobody posts without having
    // seen it.
    inboxes.put(nextEntry(id, sender, { kind: 'leave', postId, data }), devicesOf(listedOf(id)));
    raiseBarrier(id);
    database.run('DELETE FROM chat_members WHERE groupId = ? AND chatId = ?', id, sender.chatId);
    if (membersOf(id).length === 0) remove(id);
  }

  return Object.freeze({
    mayAdd,
    remove,
    listFor: ({ chatId, deviceId }: Sender) =>
      database
        .all<{ id: string; lastSeq: number; hasWayBack: number }>(
          `SELECT id, lastSeq, id IN (SELECT groupId FROM chat_ways_back) AS hasWayBack
          FROM chat_groups JOIN chat_members ON groupId = id WHERE chatId = ? AND deviceId = ?`,
          chatId,
          deviceId,
        )
        .map((group) => ({ ...group, hasWayBack: Boolean(group.hasWayBack) })),
    post(sender: Sender, post: RelayParams<'post'>) {
      const group = findOwn(sender, post.conversationId);
      const receivers = devicesOf(listedOf(group.id));
      const placed = post.messages.map(({ postId, data }) => {
        // Looked up before the check for staleness: a message sent again after its answer was lost
        // gets its old place, even if the epoch has moved on since.
        const earlier = inboxes.findPosted(sender.deviceId, postId);
        if (earlier) return { postId, ...earlier };
        checkIsCurrent(group, post);
        const entry = nextEntry(group.id, sender, { kind: 'message', postId, data });
        inboxes.put(entry, receivers);
        return { postId, seq: entry.seq, timeMs: entry.timeMs };
      });
      if (post.mustBeSeen) raiseBarrier(group.id);
      return { placed };
    },
    commit(sender: Sender, commit: RelayParams<'commit'>) {
      const { conversationId: id, welcome, members, opening } = commit;
      // Puts in the group with its sender as the only member, at epoch 0, so the checks below
      // apply to a first commit as well.
      if (opening) open(sender, id, opening);
      const group = findOwn(sender, id);
      checkIsCurrent(group, commit);
      // Taken before the change: new devices get no commit, which they could not follow, but the
      // welcome below, under the same `seq`.
      const receivers = devicesOf(listedOf(id));
      const added = changeMembers(sender, group, members);
      if (added.length > 0 && !welcome) throw refused('invalid_request');
      const entry = beginEpoch(id, sender, commit);
      inboxes.put(entry, receivers);
      inboxes.put({ ...entry, kind: 'welcome', data: welcome }, added);
    },
    keepWayBack(sender: Sender, { conversationId: id, epoch, wayBack }: RelayParams<'keepWayBack'>) {
      // One that arrives after the epoch has moved on is dropped without an error.
      if (epoch === findOwn(sender, id).epoch) keepWayBack(id, sender, wayBack);
    },
    readWayBack(sender: Sender, { conversationId: id }: RelayParams<'readWayBack'>) {
      findOwn(sender, id);
      const sql = 'SELECT wayBack, accountId FROM chat_ways_back WHERE groupId = ?';
      return database.get<{ wayBack: string; accountId: string }>(sql, id) ?? { wayBack: null, accountId: null };
    },
    comeBack(sender: Sender, comeback: RelayParams<'comeBack'>) {
      const { conversationId: id, epoch } = comeback;
      // No `seenSeq` is asked for here. As `beginEpoch` moves the epoch on, a second comeback for
      // the same epoch is stale.
      if (epoch !== findOwn(sender, id).epoch) throw refused('stale');
      const others = devicesOf(listedOf(id)).filter((deviceId) => deviceId !== sender.deviceId);
      const entry = beginEpoch(id, sender, comeback);
      inboxes.put(entry, others);
      // The others take the data as a commit, and the returning device takes the same data as its
      // welcome.
      inboxes.put({ ...entry, kind: 'welcome' }, [sender.deviceId]);
    },
    leave(sender: Sender, leave: RelayParams<'leave'>) {
      const group = findOwn(sender, leave.conversationId);
      if (group.pair) throw refused('direct_conversation');
      // A leave without data is accepted from any epoch.
      if (leave.data) checkIsCurrent(group, leave);
      depart(sender, group.id, leave.postId, leave.data);
    },
    /** A deleted account leaves its groups. The peer of a direct conversation just finds it unavailable. */
    forget(chatId: string) {
      // One row for each group, with any one of the account's devices in it, since a single leave
      // speaks for them all.
      const sql =
        'SELECT id, pair, deviceId FROM chat_groups JOIN chat_members ON groupId = id WHERE chatId = ? GROUP BY id';
      for (const { id, pair, deviceId } of database.all<Group & Sender>(sql, chatId)) {
        if (!pair) depart({ chatId, deviceId }, id, randomBytes(16).toString('hex'), null);
        else if (listedOf(id).length === 0) remove(id);
      }
    },
  });
}
