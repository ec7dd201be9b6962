// Takes down what has happened in the groups: messages, notes and warnings, in one transaction with the groups' keys.
import type { Entry, RelayResult } from '../../../shared/chat/relay-protocol';
import { MAX_RECEIPT_IDS } from '../groups/contents';
import type { Draft } from '../groups/entry-reader';
import { type Group, type Groups, peerIn } from '../groups/groups';
import type { Happening } from '../groups/happenings';
import type { KeyPackages } from '../groups/key-packages';
import type { Outbox } from '../groups/outbox';
import type { OwnDevice } from '../identity/own-device';
import type { Store } from '../store/store';
import type { Conditions } from './conditions';
import type { Conversations } from './conversations';
import type { MemberContents, Said } from './member-contents';
import { type Messages, messageAt, type Place } from './messages';

export type Chronicle = ReturnType<typeof createChronicle>;
export type ChronicleDeps = {
  accountId: string;
  store: Pick<Store, 'atomically'>;
  own: Pick<OwnDevice, 'require'>;
  groups: Pick<Groups, 'get' | 'require' | 'live' | 'save'>;
  keyPackages: Pick<KeyPackages, 'spend'>;
  outbox: Pick<Outbox, 'add' | 'settle' | 'renew'>;
  conversations: Pick<Conversations, 'get' | 'change' | 'warn' | 'remove'>;
  messages: Pick<Messages, 'add' | 'find' | 'change' | 'hasTexts' | 'eraseAll'>;
  conditions: Conditions;
  contents: MemberContents;
};

export function createChronicle({
  accountId: ownId,
  store,
  own,
  groups,
  keyPackages,
  outbox,
  conversations,
  messages,
  conditions,
  contents,
}: ChronicleDeps) {
  // Reached from two sides: the relay's answer to a post, and the post read back among the
  // entries. `settle` hands the post out only once, so whichever comes second finds no content and
  // changes nothing.
  function takePlaced(place: Place, postId: string) {
    const { conversationId, seq, timeMs } = place;
    const content = outbox.settle(conversationId, postId)?.content;
    // The own title takes effect only here, with the place the relay gave it, so that it can be
    // ordered among the titles of others.
    if (content?.type === 'title') contents.rename(place, own.require().certificate, content.title);
    // The text may no longer be in the history. Then its post is settled and nothing else happens.
    const message = content?.type === 'text' && messages.find(conversationId, content.id);
    if (message) messages.change(message, { seq, server_time_ms: timeMs, status: 'sent' });
  }

  /** Two accounts have one direct conversation. An earlier one stays as history, if it holds any. */
  function retireEarlierDirects({ id, charter }: Group) {
    // Without a peer nothing is retired, for only direct conversations replace each other.
    const peerId = peerIn(charter, ownId);
    for (const earlier of groups.live()) {
      const isLater = !conversations.get(earlier.id); // of the same page, and not taken down yet
      if (!peerId || earlier.id === id || isLater || peerIn(earlier.charter, ownId) !== peerId) continue;
      // Ended in any case. Only one without texts is erased as well, its messages before the
      // conversation itself.
      conditions.change(earlier.id, { end: 'left' });
      if (messages.hasTexts(earlier.id)) continue;
      messages.eraseAll(earlier.id);
      conversations.remove(earlier.id);
    }
  }

  /** One of the others tells it to a member that has come back. */
  function repeatTitle({ id, leaves }: Group, returnedId: string) {
    const title = conversations.get(id)?.title;
    // Every member makes the same choice from the same leaves, so one device answers and not all.
    // With leaves A, B, C and A returned, B sends the title and C stays silent.
    const first = leaves.find(({ deviceId }) => deviceId !== returnedId);
    if (title && first?.deviceId === own.require().certificate.deviceId) outbox.add(id, { type: 'title', title });
  }

  // Handles all that is not said by a member; `write` gives that to `contents`. It runs inside the
  // transaction of `write`, after the groups were saved, and so `groups.require` finds a group
  // that was only just joined.
  function take(entry: Entry, happening: Exclude<Happening, Said>) {
    const id = entry.conversationId;
    switch (happening.type) {
      case 'joined':
        // Spent in the same transaction that stores the joined group, so neither can be kept
        // without the other.
        if (happening.spentRef) keyPackages.spend(happening.spentRef);
        conditions.failUnsent(id, 'left');
        conversations.change(id, { title: happening.title, titleSeq: entry.seq });
        return retireEarlierDirects(groups.require(id));
      case 'returned':
        // Waiting posts get new ids and lose their seals, so the next batch numbers and encrypts
        // them afresh.
        outbox.renew(id);
        conversations.change(id, {});
        return retireEarlierDirects(groups.require(id));
      case 'member_returned':
        return repeatTitle(groups.require(id), happening.deviceId);
      case 'placed':
        return takePlaced(entry, happening.postId);
      case 'note':
        return messages.add(messageAt(ownId, entry, happening.author, { kind: 'system', system: happening.note }));
      case 'warning':
        return conversations.warn(id, { ...happening.warning, at_ms: entry.timeMs });
      case 'undecryptable':
        // Warned of and also put into the history, at the place where the unread message would
        // stand.
        conversations.warn(id, {
          kind: 'undecryptable',
          account_id: entry.accountId,
          device_id: entry.deviceId,
          at_ms: entry.timeMs,
        });
        return messages.add(messageAt(ownId, entry, entry, { kind: 'undecryptable', outgoing: false }));
    }
  }

  return Object.freeze({
    write(drafts: Draft[], read: Array<{ entry: Entry; happenings: Happening[] }>, nowMs: number) {
      // One list for each draft. Entries with content must belong to a group among the drafts, or
      // there is no list to put their text ids in.
      const received = new Map(drafts.map(({ group }): [string, string[]] => [group.id, []]));
      store.atomically(() => {
        // Compared before the drafts are saved. Afterwards `groups.get` would return the draft
        // itself, and no group would seem changed.
        const changedIds = drafts
          .filter(({ group }) => looksOtherThan(groups.get(group.id), group))
          .map(({ group }) => group.id);
        for (const { group, state } of drafts) groups.save(group, state);
        for (const { entry, happenings } of read) {
          for (const happening of happenings) {
            const isIn = happening.type === 'joined' || happening.type === 'returned';
            // Asked anew for every happening, because an earlier one in the same page may have
            // removed the conversation. Joining and returning are let through without one.
            if (!isIn && !conversations.get(entry.conversationId)) continue;
            // Only content can yield a text id. The `void` makes everything else undefined, so
            // that it is not receipted.
            const textId =
              happening.type === 'content' ? contents.take(entry, happening, nowMs) : void take(entry, happening);
            if (textId) received.get(entry.conversationId)!.push(textId);
          }
        }
        // Reviewed last, on the groups as the happenings left them, which may have ended some.
        for (const id of changedIds) conditions.review(groups.require(id));
        // One receipt for the whole page instead of one for each text, and none to a group that
        // has ended. It is queued in the same transaction as the texts it confirms.
        for (const [id, ids] of received)
          if (ids.length > 0 && !groups.require(id).end)
            outbox.add(id, { type: 'delivered', ids: ids.slice(0, MAX_RECEIPT_IDS) });
      });
    },
    notePlaced: (conversationId: string, placed: RelayResult<'post'>['placed']) =>
      store.atomically(() => {
        for (const { postId, seq, timeMs } of placed) takePlaced({ conversationId, seq, timeMs }, postId);
        // Read again instead of taken from the sender, whose copy dates from before sealing:
        // saving that one would set `sentCount` back.
        const group = groups.require(conversationId);
        // Never goes down: from 12, with posts placed at 10 and 11, it stays 12; with one at 14 it
        // becomes 14.
        groups.save({ ...group, placedSeq: Math.max(group.placedSeq ?? 0, ...placed.map(({ seq }) => seq)) });
      }),
  });
}

/**
 * Compares only what conditions are decided from. A moved cursor or a new epoch alone asks for no
 * review, while a group that was not stored before differs by its leaves.
 */
function looksOtherThan(before: Group | null, after: Group) {
  const look = (group: Group | null) =>
    JSON.stringify([group?.leaves, group?.leaving, group?.problem, group?.end, group?.isOldCopy]);
  return look(before) !== look(after);
}
