// Takes down what has happened in the groups: messages, notes and warnings, in one transaction with the groups' keys.
import { hvChatServerProblem } from '../../../shared/chat/chat-records';
import type { Entry, RelayResult } from '../../../shared/chat/relay-protocol';
import { MAX_RECEIPT_IDS } from '../groups/contents';
import type { Draft } from '../groups/entry-reader';
import { type Group, type Groups, peerIn } from '../groups/groups';
import type { Author, Happening } from '../groups/happenings';
import type { KeyPackages } from '../groups/key-packages';
import type { Outbox } from '../groups/outbox';
import type { Directory } from '../identity/directory';
import type { OwnDevice } from '../identity/own-device';
import { sha256 } from '../identity/signatures';
import type { Store } from '../store/store';
import type { Conversations } from './conversations';
import { decideAmendment } from './message-rules';
import { type Message, type Messages, newMessage } from './messages';
import type { News } from './news';
import type { Preferences } from './preferences';

export type Chronicle = ReturnType<typeof createChronicle>;
export type ChronicleDeps = {
  accountId: string;
  store: Store;
  own: Pick<OwnDevice, 'require'>;
  directory: Pick<Directory, 'standingOf'>;
  groups: Groups;
  keyPackages: Pick<KeyPackages, 'spend'>;
  outbox: Pick<Outbox, 'add' | 'settle' | 'clear'>;
  conversations: Conversations;
  messages: Messages;
  preferences: Preferences;
  news: News;
};
type Place = Pick<Entry, 'conversationId' | 'seq' | 'timeMs'>;
type Said = Extract<Happening, { type: 'content' }>;

/** Somebody who typed longer ago than this is not typing now. */
const TYPING_MS = 10_000;

export function createChronicle(deps: ChronicleDeps) {
  const {
    accountId: ownId,
    store,
    own,
    directory,
    groups,
    keyPackages,
    outbox,
    conversations,
    messages,
    preferences,
    news,
  } = deps;

  function messageAt(
    { conversationId, seq, timeMs }: Place,
    author: Author,
    fields: Pick<Message, 'kind'> & Partial<Message>,
  ) {
    const outgoing = author.accountId === ownId;
    return newMessage({
      conversation_id: conversationId,
      // Longer than any id that a peer may choose.
      client_msg_id: fields.client_msg_id ?? sha256(JSON.stringify([conversationId, seq, fields])),
      seq,
      sender_account_id: author.accountId,
      sender_device_id: author.deviceId,
      outgoing,
      sent_at_ms: timeMs,
      server_time_ms: timeMs,
      status: outgoing ? 'sent' : 'delivered',
      ...fields,
    });
  }

  function rename(place: Place, author: Author, title: string) {
    const id = place.conversationId;
    if (groups.require(id).charter.kind !== 'group') return;
    if (place.seq >= conversations.require(id).titleSeq) conversations.change(id, { title, titleSeq: place.seq });
    messages.add(
      messageAt(place, author, {
        kind: 'system',
        system: { type: 'title_changed', actor_account_id: author.accountId, title },
      }),
    );
  }

  function markRead(id: string, wishedSeq: number) {
    const upToSeq = Math.min(wishedSeq, messages.lastSent(id)?.seq ?? 0);
    if (upToSeq > conversations.require(id).readUpToSeq) conversations.change(id, { readUpToSeq: upToSeq });
    return { upToSeq, ids: messages.markRead(id, upToSeq) };
  }

  /** Answers the id of a new text of somebody else. */
  function takeContent(place: Place, { sender, content, sentAt }: Said, nowMs: number) {
    const id = place.conversationId;
    const isOwn = sender.accountId === ownId;
    const isHeard = !isOwn && !preferences.blocked.get().includes(sender.accountId);
    const isAccepted = directory.standingOf(sender) !== 'new_key';

    if (content.type === 'text') {
      if (messages.has(id, content.id)) return null;
      const { text, replyTo, mentions } = content;
      const fields = {
        kind: 'text',
        client_msg_id: content.id,
        text,
        reply_to: replyTo,
        mentions,
        sent_at_ms: sentAt,
        senderKey: sender.identityKey,
      } as const;
      const isUnread = isHeard && place.seq > conversations.require(id).readUpToSeq;
      messages.add(messageAt(place, sender, fields), { isUnread, isMention: mentions.includes(ownId) });
      return isOwn ? null : content.id;
    }
    if (content.type === 'title') {
      if (isAccepted) rename(place, sender, content.title);
    } else if (content.type === 'typing') {
      const isFresh = isHeard && isAccepted && nowMs - place.timeMs < TYPING_MS;
      if (isFresh)
        news.emit('event.typing', { conversation_id: id, account_id: sender.accountId, active: content.active });
    } else if (content.type !== 'read' || preferences.readReceipts.get()) {
      if (content.type === 'read' && isOwn) markRead(id, content.upToSeq);
      for (const target of 'ids' in content ? content.ids : [content.target]) {
        const message = messages.find(id, target);
        const patch = message && decideAmendment(message, content, { ...sender, isAccepted }, sentAt);
        if (patch) messages.change(message, patch);
      }
    }
    return null;
  }

  function takePlaced(place: Place, postId: string) {
    const { conversationId, seq, timeMs } = place;
    const content = outbox.settle(conversationId, postId)?.content;
    if (content?.type === 'title') rename(place, own.require().certificate, content.title);
    const message = content?.type === 'text' && messages.find(conversationId, content.id);
    if (message) messages.change(message, { seq, server_time_ms: timeMs, status: 'sent' });
  }

  function failUnsent(id: string, failure: string) {
    outbox.clear(id);
    for (const message of [...messages.unsent(id)])
      if (message.status !== 'failed') messages.change(message, { status: 'failed', failure });
  }

  /** What waits is kept only while there is hope for it. */
  function reviewUnsent(group: Group) {
    const condition = groups.conditionOf(group);
    if (group.end) failUnsent(group.id, 'left');
    else if (condition.state === 'broken' && !hvChatServerProblem(condition))
      failUnsent(group.id, 'conversation_broken');
    news.conversation(group.id);
  }

  function changeGroup(id: string, patch: Partial<Pick<Group, 'problem' | 'end'>>) {
    store.atomically(() => {
      const group = { ...groups.require(id), ...patch };
      groups.save(group);
      reviewUnsent(group);
    });
  }

  /** Two accounts have one direct conversation. An earlier one stays as history, if it holds any. */
  function retireEarlierDirects({ id, charter }: Group) {
    const peerId = peerIn(charter, ownId);
    for (const earlier of groups.live()) {
      const isLater = !conversations.get(earlier.id); // of the same page, and not taken down yet
      if (!peerId || earlier.id === id || isLater || peerIn(earlier.charter, ownId) !== peerId) continue;
      changeGroup(earlier.id, { end: 'left' });
      if (messages.hasTexts(earlier.id)) continue;
      messages.eraseAll(earlier.id);
      conversations.remove(earlier.id);
    }
  }

  function take(entry: Entry, happening: Exclude<Happening, Said>) {
    const id = entry.conversationId;
    switch (happening.type) {
      case 'joined':
        if (happening.spentRef) keyPackages.spend(happening.spentRef);
        failUnsent(id, 'left');
        conversations.change(id, { title: happening.title, titleSeq: entry.seq });
        return retireEarlierDirects(groups.require(id));
      case 'placed':
        return takePlaced(entry, happening.postId);
      case 'note':
        return messages.add(messageAt(entry, happening.author, { kind: 'system', system: happening.note }));
      case 'warning':
        return conversations.warn(id, { ...happening.warning, at_ms: entry.timeMs });
      case 'undecryptable':
        conversations.warn(id, {
          kind: 'undecryptable',
          account_id: entry.accountId,
          device_id: entry.deviceId,
          at_ms: entry.timeMs,
        });
        return messages.add(messageAt(entry, entry, { kind: 'undecryptable', outgoing: false }));
    }
  }

  return Object.freeze({
    changeGroup,
    reviewUnsent,
    markRead,
    write(drafts: Draft[], read: Array<{ entry: Entry; happenings: Happening[] }>, nowMs: number) {
      const received = new Map(drafts.map(({ group }): [string, string[]] => [group.id, []]));
      store.atomically(() => {
        const changedIds = drafts
          .filter(({ group }) => looksOtherThan(groups.get(group.id), group))
          .map(({ group }) => group.id);
        for (const { group, state } of drafts) groups.save(group, state);
        for (const { entry, happenings } of read) {
          for (const happening of happenings) {
            if (happening.type !== 'joined' && !conversations.get(entry.conversationId)) continue;
            const textId =
              happening.type === 'content' ? takeContent(entry, happening, nowMs) : void take(entry, happening);
            if (textId) received.get(entry.conversationId)!.push(textId);
          }
        }
        for (const id of changedIds) reviewUnsent(groups.require(id));
        for (const [id, ids] of received)
          if (ids.length > 0 && !groups.require(id).end)
            outbox.add(id, { type: 'delivered', ids: ids.slice(0, MAX_RECEIPT_IDS) });
      });
    },
    notePlaced: (conversationId: string, placed: RelayResult<'post'>['placed']) =>
      store.atomically(() => {
        for (const { postId, seq, timeMs } of placed) takePlaced({ conversationId, seq, timeMs }, postId);
      }),
  });
}

function looksOtherThan(before: Group | null, after: Group) {
  const look = (group: Group | null) => JSON.stringify([group?.leaves, group?.leaving, group?.problem, group?.end]);
  return look(before) !== look(after);
}
