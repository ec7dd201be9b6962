// Reads one entry of the relay into its group. Nothing is saved here: inbox.ts saves a whole page at once.
import { isDeepStrictEqual } from 'node:util';
import * as v from 'valibot';
import { type Entry, RELAY_LIMITS } from '../../../shared/chat/relay-protocol';
import type { Directory } from '../identity/directory';
import type { OwnDevice } from '../identity/own-device';
import type { ComebackNotes } from './comebacks';
import { CharterText, EnvelopeText, GreetingText } from './contents';
import { accountsIn, type Group, isBeyondRepair, newGroup } from './groups';
import { type Author, describeCommit, type Happening, openingNotes, type SystemNote, type Warning } from './happenings';
import type { KeyPackages } from './key-packages';
import {
  applyComeback,
  applyCommit,
  decodeState,
  decrypt,
  epochIn,
  epochOf,
  type GroupState,
  joinGroup,
  type Leaf,
  leavesOf,
} from './mls';
import type { Outbox } from './outbox';
import { isCreator, isSoundRoster, mayRemove } from './roster-rules';

/** A working copy. `state` is null once the device is out of the group. */
export type Draft = { group: Group; state: GroupState | null };
/**
 * Carried through the reading of one entry. The group is changed in place, `state` is replaced
 * when the keys move on, and `happenings` gathers in order what the entry has brought about.
 */
type Reading = { group: Group; state: GroupState; entry: Entry; happenings: Happening[] };
export type EntryReaderDeps = {
  own: Pick<OwnDevice, 'require'>;
  directory: Pick<Directory, 'get' | 'meet' | 'standingOf'>;
  keyPackages: Pick<KeyPackages, 'findFor'>;
  outbox: Pick<Outbox, 'hasSealed'>;
  comebacks: ComebackNotes;
};

const warn = ({ happenings }: Reading, warning: Warning) => void happenings.push({ type: 'warning', warning });
const about = ({ accountId, deviceId }: Author) => ({ account_id: accountId, device_id: deviceId });

function note({ happenings }: Reading, author: Author, notes: SystemNote[]) {
  for (const note of notes) happenings.push({ type: 'note', note, author });
}

/** What is gone was read or written by a newer copy of this device's files, or the relay has dropped it. */
function loseTrack(reading: Reading) {
  warn(reading, { kind: 'messages_missing' }); // without a number: most entries are receipts and the like
  // From now on `breakGroup` and `checkCount` keep silent, as their findings would only follow
  // from the gap. In this reader the mark goes away only when a welcome puts a new group in its
  // place.
  reading.group.isOldCopy = true;
}

/**
 * `readEntry` decides whether an entry counts and hands it to the reader for its kind. Welcomes
 * build a new group, the rest work on the draft, and each roster that is taken over ends in
 * `takeRoster`.
 */
export function createEntryReader({ own, directory, keyPackages, outbox, comebacks }: EntryReaderDeps) {
  const self = () => own.require().certificate;

  // Needs `reading.state` and `group.leaving` to be up to date, since it derives the epoch from
  // the one and compares the relay's members by the other. The leaves are made known to the
  // directory before it is asked about their standing.
  async function takeRoster(reading: Reading, leaves: Leaf[]) {
    Object.assign(reading.group, { leaves, epoch: epochOf(reading.state) });
    await directory.meet(leaves);
    const { leaving } = reading.group;
    // Who has left is no longer reported but still has a leaf. With leaves A1 and B1, and B in
    // `leaving`, a report of A1 alone is in order. Being sets, neither order nor repeats matter.
    const isAsReported = isDeepStrictEqual(
      new Set(reading.entry.members),
      new Set(leaves.filter(({ accountId }) => !leaving.includes(accountId)).map(({ deviceId }) => deviceId)),
    );
    // A mismatch is a warning and does not stop the entry. If there are several strangers, the
    // first is named; if only the report differs, nobody is.
    const stranger = leaves.find((leaf) => directory.standingOf(leaf) === 'stranger');
    if (!isAsReported || stranger) warn(reading, { kind: 'roster_mismatch', ...(stranger && about(stranger)) });
  }

  /** Takes the place of the earlier group, which had lost track. */
  async function readOwnReturn(earlier: Group | undefined, entry: Entry) {
    // The comeback put its new state here before asking the relay, and this echo brings it into
    // force. Without that state there are no keys for the new leaf, so the conversation is noted
    // as stray.
    const comeback = comebacks.underway.get(entry.postId!);
    if (!comeback) {
      comebacks.strayIds.add(entry.conversationId);
      return null;
    }
    comebacks.underway.delete(entry.postId!);
    comebacks.strayIds.delete(entry.conversationId);
    const { state, charter } = comeback;
    const leaves = leavesOf(state);
    const group = { ...newGroup(entry.conversationId, charter, []), cursor: entry.seq };
    // Who has left keeps a leaf until the next commit.
    const staying = leaves.filter(({ deviceId }) => entry.members?.includes(deviceId));
    // An account counts as leaving when none of its devices is reported. With leaves A1, A2 and B1
    // and a report of A1 alone, A stays and B is leaving.
    group.leaving = accountsIn(leaves).filter((id) => !staying.some(({ accountId }) => accountId === id));
    const reading: Reading = { group, state, entry, happenings: [{ type: 'returned' }] };
    // With the cursor at 5, an entry 6 follows directly, while an entry 9 means that 6 to 8 were
    // never read. A group that had ended expects nothing in between.
    if (earlier && !earlier.end && entry.seq > earlier.cursor + 1) warn(reading, { kind: 'messages_missing' });
    await takeRoster(reading, leaves);
    return reading;
  }

  async function readWelcome(earlier: Group | undefined, entry: Entry) {
    if (entry.postId) return readOwnReturn(earlier, entry);
    // A group in good order is never replaced by a welcome. Only one that has ended, has a problem
    // or is an old copy may be, and only by an entry beyond its cursor.
    if (earlier && (entry.seq <= earlier.cursor || !(earlier.end || earlier.problem || earlier.isOldCopy))) return null;
    const keyPackage = keyPackages.findFor(entry.data ?? '');
    if (!keyPackage) comebacks.strayIds.add(entry.conversationId);
    const joined = keyPackage && (await joinGroup(entry.data!, keyPackage, own.require()));
    const charter = v.safeParse(CharterText, joined?.charter);
    const greeting = v.safeParse(GreetingText, joined?.greeting);
    // The comparison of ids also catches a welcome without a key package and one that could not be
    // joined, as `joined` has no id then.
    if (joined?.id !== entry.conversationId || !charter.success || !greeting.success) return null;
    const { title, newAccountIds } = greeting.output;
    const leaves = leavesOf(joined.state);
    const { inviter } = joined;
    if (!isSoundRoster(charter.output, leaves, RELAY_LIMITS.groupDevices)) return null;
    // Anybody can certify a device under any name with a key of their own. The relay knows who was logged in.
    if (inviter.accountId !== entry.accountId) return null;
    // Epoch 1 is what the founding commit leads to, so whoever invites there must be the creator.
    // In later epochs another member may have done it.
    if (epochOf(joined.state) === 1 && !isCreator(charter.output, inviter)) return null;
    // Otherwise a stranger could write on under an old conversation's history.
    if (earlier && !isDeepStrictEqual(earlier.charter, charter.output)) return null;
    // An old welcome, played again, would lead back among members who are gone.
    if (earlier && epochOf(joined.state) <= earlier.epoch) return null;

    const group = { ...newGroup(joined.id, charter.output, []), cursor: entry.seq };
    const reading: Reading = {
      group,
      state: joined.state,
      entry,
      happenings: [{ type: 'joined', title, spentRef: keyPackage!.ref }],
    };
    // Nobody can have written before epoch 1, so each count starts at 0, and a first message
    // numbered 3 reveals that 1 and 2 are gone. When joining later, the counts stay unknown.
    if (epochOf(joined.state) === 1) {
      for (const { deviceId } of leaves) group.receivedCounts[deviceId] = 0;
      note(reading, inviter, openingNotes(group));
    } else if (newAccountIds.includes(self().accountId)) {
      note(reading, inviter, [
        { type: 'member_added', account_id: self().accountId, actor_account_id: inviter.accountId },
      ]);
    }
    await takeRoster(reading, leaves);
    return reading;
  }

  // Shared by own commits and those of others. The order matters: notes, counts and the pending
  // title are taken from the old group before `takeRoster` overwrites its leaves.
  async function enterEpoch(reading: Reading, state: GroupState, committer: Author, removed: Leaf[] = []) {
    const { group } = reading;
    const leaves = leavesOf(state);
    if (epochOf(state) === 1) {
      reading.happenings.push({ type: 'joined', title: group.pending?.title ?? null, spentRef: null });
      note(reading, committer, openingNotes(group));
    } else note(reading, committer, describeCommit(group, leaves, committer.accountId));

    // Compared by leaf index, so a device whose old leaf was removed and which returns with a new
    // one in the same commit does not count as stayed.
    const stayed = group.leaves.filter(({ index }) => !removed.some((leaf) => leaf.index === index));
    group.receivedCounts = Object.fromEntries(
      leaves.flatMap(({ deviceId }) => {
        // If A1 stayed with count 7, it keeps 7. If B1 stayed but has not been counted yet, it
        // remains unknown and is left out. A new C1 starts at 0.
        const count = stayed.some((leaf) => leaf.deviceId === deviceId) ? group.receivedCounts[deviceId] : 0;
        return count === undefined ? [] : [[deviceId, count]];
      }),
    );
    group.leaving = group.leaving.filter((id) => leaves.some(({ accountId }) => accountId === id));
    // An own commit still waiting was built on the epoch that has just ended, and can no longer
    // come into force.
    group.pending = null;
    reading.state = state;
    await takeRoster(reading, leaves);
  }

  function breakGroup(reading: Reading) {
    if (reading.group.isOldCopy) return; // it may have missed what allows the commit
    reading.group.problem = 'commit_invalid';
    warn(reading, { kind: 'undecryptable', ...about(reading.entry) });
  }

  async function readCommit(reading: Reading) {
    const { group, state, entry } = reading;
    // The state after an own commit was computed when it was made, and is taken from `pending`
    // instead of being read from the entry. Another `postId` means a commit that these files do
    // not remember.
    if (entry.postId) {
      if (entry.postId !== group.pending?.postId) return loseTrack(reading);
      return enterEpoch(reading, decodeState(Buffer.from(group.pending.state, 'base64')), self());
    }
    // Judged against the group as it was before the commit. One leaf that the committer may not
    // remove is enough to refuse; a commit that removes nobody passes.
    const isAllowed = (committer: Leaf, removed: Leaf[]) =>
      removed.every((leaf) => mayRemove(group, committer, leaf, directory.get));
    const comeback = await applyComeback(state, entry.data ?? '');
    if (comeback) reading.happenings.push({ type: 'member_returned', deviceId: comeback.committer.deviceId });
    const applied = comeback ?? (await applyCommit(state, entry.data ?? '', isAllowed));
    if (!applied) return breakGroup(reading);
    const { committer, removed } = applied;
    // Without a state the commit has put out this very device. The other leaves are kept as the
    // last known roster, and no new epoch is entered.
    if (!applied.state) {
      group.end = 'removed';
      group.leaves = group.leaves.filter(({ index }) => !removed.some((leaf) => leaf.index === index));
      return note(reading, committer, [
        { type: 'member_removed', account_id: self().accountId, actor_account_id: committer.accountId },
      ]);
    }
    // Checked before `enterEpoch`, so that a refused roster leaves the earlier epoch, leaves and
    // keys in place.
    if (!isSoundRoster(group.charter, leavesOf(applied.state), RELAY_LIMITS.groupDevices)) return breakGroup(reading);
    await enterEpoch(reading, applied.state, committer, removed);
  }

  async function readLeave(reading: Reading) {
    const { group, entry } = reading;
    const { accountId } = entry;
    if (group.charter.kind === 'direct' || !group.leaves.some((leaf) => leaf.accountId === accountId)) return;
    const opened = await decrypt(reading.state, entry.data ?? '');
    if (opened === 'repeat' || group.leaving.includes(accountId)) return;
    // The leave must come from the account that the relay names, ask for the sender's own leaf to
    // be removed, and come from a device that is no stranger.
    const isProven =
      opened?.sender.accountId === accountId &&
      opened.removedIndex === opened.sender.index &&
      directory.standingOf(opened.sender) !== 'stranger';
    if (isProven) reading.state = opened.state;
    else if (!entry.postId) warn(reading, { kind: 'unverified_leave', account_id: accountId });

    // Even an unproven leave counts, as the relay no longer reports the account. Others keep their
    // leaves until a commit removes them; if it is the own account, the group ends at once.
    if (accountId !== self().accountId) return void group.leaving.push(accountId);
    group.end = 'left';
    group.leaves = group.leaves.filter((leaf) => leaf.accountId !== accountId);
    note(reading, entry, [{ type: 'member_left', account_id: accountId }]);
  }

  // After 4, a 7 reports the gap 5 to 6, and another 4 is an order violation that leaves the
  // stored count at 4. For an unknown sender, `last` is taken as one less, so that its first
  // message sets the start without a warning.
  function checkCount(reading: Reading, sender: Leaf, count: number) {
    if (reading.group.isOldCopy) return;
    const { receivedCounts } = reading.group;
    const last = receivedCounts[sender.deviceId] ?? count - 1;
    if (count > last + 1) warn(reading, { kind: 'sender_gap', ...about(sender), from: last + 1, to: count - 1 });
    if (count <= last) warn(reading, { kind: 'order_violation', ...about(sender) });
    receivedCounts[sender.deviceId] = Math.max(last, count);
  }

  async function readMessage(reading: Reading, wasSeen: boolean) {
    const { group, entry, happenings } = reading;
    if (entry.postId) {
      // Groups written down without `placedSeq` count every own echo as known, or else each would
      // look like a loss. With 10 stored, an echo at 12 must still be in the outbox, or a newer
      // copy of the files has sent it.
      const { placedSeq = Number.POSITIVE_INFINITY } = group;
      const isKnown = wasSeen || entry.seq <= placedSeq || outbox.hasSealed(entry.postId, group.epoch);
      if (!isKnown) loseTrack(reading);
      return void happenings.push({ type: 'placed', postId: entry.postId });
    }
    const opened = await decrypt(reading.state, entry.data ?? '');
    // A message that was read before may no longer open, because its key is spent. That is no
    // reason to report it as undecryptable.
    if (opened === 'repeat' || (!opened && wasSeen)) return;
    const envelope = v.safeParse(EnvelopeText, opened?.text);
    if (opened) reading.state = opened.state;
    // Counted before the content is looked at: a message of an unknown type still uses up its
    // number, and skipping it would show a gap at the next one.
    if (opened && envelope.success) checkCount(reading, opened.sender, envelope.output.count);
    if (!opened || !envelope.success || !envelope.output.content)
      return void happenings.push({ type: 'undecryptable' });

    const { sender } = opened;
    // A key that is known only from a group may be any member's invention, unless the relay names the same sender.
    const isUnvouched = !directory.get(sender.accountId)?.list && entry.accountId !== sender.accountId;
    // The text is withheld, but the keys and the sender's count have already moved on, so later
    // messages are still checked correctly.
    const isOutsider =
      isUnvouched ||
      ['stranger', 'old_key'].includes(directory.standingOf(sender)) ||
      group.leaving.includes(sender.accountId);
    if (isOutsider) return warn(reading, { kind: 'roster_mismatch', ...about(sender) });
    happenings.push({ type: 'content', sender, content: envelope.output.content, sentAt: envelope.output.sentAt });
  }

  /** Changes the draft's group in place. Null when the entry is nothing to this device. */
  return async function readEntry(
    draft: Draft | null,
    entry: Entry,
  ): Promise<(Draft & { happenings: Happening[] }) | null> {
    // Comes before the checks on the draft, since a welcome may concern a conversation that is new
    // here or one that this device is out of.
    if (entry.kind === 'welcome') return readWelcome(draft?.group, entry);
    if (!draft?.state || draft.group.end) return null;
    const { group, state } = draft;
    const isGivenUp = isBeyondRepair(group);
    if (isGivenUp && !group.isOldCopy) return null;
    if (isGivenUp) comebacks.strayIds.add(group.id); // a member may have shown a way back since
    // Cursor 0 is a group of the device's own that the relay has not confirmed. Nothing but the
    // echo of its founding commit opens it.
    if (group.cursor === 0 && (entry.kind !== 'commit' || entry.postId !== group.pending?.postId)) return null;

    const namedEpoch = epochIn(entry.data ?? '');
    // A commit that was read has ended its epoch. Where it has not, the server counts anew from an old copy of its files.
    const isRecount = entry.kind === 'commit' && namedEpoch === group.epoch;
    // What was read before comes again when its acknowledgement was lost. Only a message can truly be late.
    const wasSeen = entry.seq <= group.cursor && !isRecount;
    // With the cursor at 8 in epoch 3, a commit at 5 that names epoch 2 is dropped as seen, while
    // one at 5 that names epoch 3 is a recount and is read.
    if (wasSeen && entry.kind !== 'message') return null;
    const reading: Reading = { group, state, entry, happenings: [] };
    if (entry.seq > group.cursor + 1) loseTrack(reading);
    // Done before the entry is read, so that `readCommit` can set a new problem. A recount moves
    // the cursor back here. A problem beyond repair outlasts the entry.
    if (!wasSeen) Object.assign(group, { cursor: entry.seq, problem: isGivenUp ? group.problem : null });

    const epoch = namedEpoch ?? group.epoch;
    // Nothing from a later epoch can be opened with these keys. The check for an old copy keeps
    // the loss from being reported twice when the gap above has already done so.
    if (epoch > group.epoch) {
      // With the commit that began it, or after an own one that nobody here remembers.
      if (!group.isOldCopy) loseTrack(reading);
    } else if (entry.kind === 'message') await readMessage(reading, wasSeen);
    else if (epoch === group.epoch) await (entry.kind === 'commit' ? readCommit : readLeave)(reading);
    // Returned even when an outdated commit or leave changed nothing else, because the cursor has
    // moved and has to be saved.
    return reading;
  };
}
