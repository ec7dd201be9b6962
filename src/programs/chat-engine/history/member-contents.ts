// Takes down what the members of a group have written: texts, and what they do to those of others.
import type { Groups } from '../groups/groups';
import type { Author, Happening } from '../groups/happenings';
import type { Directory } from '../identity/directory';
import type { Conversations } from './conversations';
import { decideAmendment } from './message-rules';
import { type Messages, messageAt, type Place } from './messages';
import type { News } from './news';
import type { Preferences } from './preferences';

export type MemberContents = ReturnType<typeof createMemberContents>;
export type MemberContentsDeps = {
  accountId: string;
  directory: Pick<Directory, 'standingOf'>;
  groups: Pick<Groups, 'require'>;
  conversations: Pick<Conversations, 'require' | 'change' | 'markRead'>;
  messages: Pick<Messages, 'add' | 'has' | 'find' | 'change'>;
  preferences: Preferences;
  news: Pick<News, 'emit'>;
};
export type Said = Extract<Happening, { type: 'content' }>;

/** Somebody who typed longer ago than this is not typing now. */
const TYPING_MS = 10_000;

export function createMemberContents(deps: MemberContentsDeps) {
  const { accountId: ownId, directory, groups, conversations, messages, preferences, news } = deps;

  function rename(place: Place, author: Author, title: string) {
    const id = place.conversationId;
    if (groups.require(id).charter.kind !== 'group') return;
    const known = conversations.require(id);
    if (place.seq >= known.titleSeq) conversations.change(id, { title, titleSeq: place.seq });
    if (title === known.title) return; // told again for somebody else
    messages.add(
      messageAt(ownId, place, author, {
        kind: 'system',
        system: { type: 'title_changed', actor_account_id: author.accountId, title },
      }),
    );
  }

  /** Answers the id of a new text of somebody else. */
  function take(place: Place, { sender, content, sentAt }: Said, nowMs: number) {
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
      messages.add(messageAt(ownId, place, sender, fields), { isUnread, isMention: mentions.includes(ownId) });
      return isOwn ? null : content.id;
    }
    if (content.type === 'title') {
      if (isAccepted) rename(place, sender, content.title);
    } else if (content.type === 'typing') {
      const isFresh = isHeard && isAccepted && nowMs - place.timeMs < TYPING_MS;
      if (isFresh)
        news.emit('event.typing', { conversation_id: id, account_id: sender.accountId, active: content.active });
    } else if (content.type !== 'read' || preferences.readReceipts.get()) {
      if (content.type === 'read' && isOwn) conversations.markRead(id, content.upToSeq);
      for (const target of 'ids' in content ? content.ids : [content.target]) {
        const message = messages.find(id, target);
        const patch = message && decideAmendment(message, content, { ...sender, isAccepted }, sentAt);
        if (patch) messages.change(message, patch);
      }
    }
    return null;
  }

  return Object.freeze({ take, rename });
}
