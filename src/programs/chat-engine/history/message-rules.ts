// What an edit, a deletion, a reaction or a receipt does to a message. Null means that it does nothing.
import type { Content } from '../groups/contents';
import type { Message } from './messages';

export type Amendment = Extract<Content, { type: 'edit' | 'delete' | 'react' | 'delivered' | 'read' }>;
/** `isAccepted`: its identity key is the one that this device knows the account by. */
export type Amender = { accountId: string; identityKey: string; isAccepted: boolean };

const MAX_REACTIONS_OF_ONE = 16;
const MAX_REACTIONS = 2_000;
const MAX_READERS = 1_000;

function react({ reactions }: Message, accountId: string, emoji: string, isRemoval: boolean) {
  const others = reactions.find((reaction) => reaction.emoji === emoji)?.account_ids ?? [];
  if (others.includes(accountId) !== isRemoval) return null;
  const given = reactions.flatMap(({ account_ids }) => account_ids);
  const isFull = given.length >= MAX_REACTIONS || given.filter((id) => id === accountId).length >= MAX_REACTIONS_OF_ONE;
  if (isFull && !isRemoval) return null;

  const account_ids = isRemoval ? others.filter((id) => id !== accountId) : [...others, accountId];
  const all = others.length === 0 ? [...reactions, { emoji, account_ids }] : reactions;
  return {
    reactions: all
      .map((old) => (old.emoji === emoji ? { emoji, account_ids } : old))
      .filter((kept) => kept.account_ids.length > 0),
  };
}

export function decideAmendment(
  message: Message,
  amendment: Amendment,
  by: Amender,
  atMs: number,
): Partial<Message> | null {
  if (message.kind !== 'text') return null;
  const isSameAccount = message.sender_account_id === by.accountId;
  const isAuthor = isSameAccount && (by.isAccepted || by.identityKey === message.senderKey);
  const isReceipt = by.isAccepted && message.outgoing && !isSameAccount && message.seq !== null;
  switch (amendment.type) {
    case 'edit':
      // Two devices of the author may edit at once. All keep the later one.
      return isAuthor && atMs >= (message.edited_at_ms ?? 0) ? { text: amendment.text, edited_at_ms: atMs } : null;
    case 'delete':
      return isAuthor
        ? { kind: 'deleted', text: null, reply_to: null, mentions: [], reactions: [], edited_at_ms: null }
        : null;
    case 'react':
      return by.isAccepted ? react(message, by.accountId, amendment.emoji, amendment.remove) : null;
    case 'delivered':
      return isReceipt && message.status === 'sent' ? { status: 'delivered' } : null;
    case 'read':
      if (!isReceipt || message.read_by.includes(by.accountId) || message.read_by.length >= MAX_READERS) return null;
      return { status: 'read', read_by: [...message.read_by, by.accountId] };
  }
}
