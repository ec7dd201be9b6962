// What members tell each other inside the encryption. A peer may write anything, so all of it has a bound.
import * as v from 'valibot';
import { AccountId, atMost, ClientMsgId, Hex, Ms, Seq, textOf } from '../../../shared/chat/chat-forms';
import { HVCHAT_LIMITS } from '../../../shared/chat/chat-limits';
import { HVCHAT_CONVERSATION_KINDS } from '../../../shared/chat/chat-records';
import { fromJson, PublicKey } from '../../../shared/chat/relay-protocol';

export const MAX_RECEIPT_IDS = 500;

const Text = textOf(1, HVCHAT_LIMITS.textMax);
const Title = textOf(1, HVCHAT_LIMITS.titleMax);
const Accounts = atMost(HVCHAT_LIMITS.accountsMax, AccountId);
const ids = atMost(MAX_RECEIPT_IDS, ClientMsgId);
const target = ClientMsgId;

const Content = v.variant('type', [
  v.object({ type: v.literal('text'), id: ClientMsgId, text: Text, replyTo: v.nullable(Hex), mentions: Accounts }),
  v.object({ type: v.literal('edit'), target, text: Text }),
  v.object({ type: v.literal('delete'), target }),
  v.object({ type: v.literal('react'), target, emoji: textOf(1, HVCHAT_LIMITS.emojiMax), remove: v.boolean() }),
  v.object({ type: v.literal('title'), title: Title }),
  v.object({ type: v.literal('typing'), active: v.boolean() }),
  v.object({ type: v.literal('delivered'), ids }),
  v.object({ type: v.literal('read'), ids, upToSeq: Seq }),
]);
export type Content = v.InferOutput<typeof Content>;

/** `count` numbers a device's messages in one group, so that the relay can drop or swap none unnoticed. */
export const EnvelopeText = fromJson(
  v.object({ count: Seq, sentAt: Ms, content: v.fallback(v.nullable(Content), null) }),
);
export type Envelope = v.InferOutput<typeof EnvelopeText>;

/** What never changes about a conversation. */
export const CharterText = fromJson(
  v.object({
    kind: v.picklist(HVCHAT_CONVERSATION_KINDS),
    creatorId: AccountId,
    /** The creator's rights end with this identity key. */
    creatorKey: PublicKey,
    /** The other account of a direct conversation. */
    guestId: v.nullable(AccountId),
    isRecreated: v.boolean(),
    createdAt: Ms,
  }),
);
export type Charter = v.InferOutput<typeof CharterText>;

/** What a new device is told by the one that adds it. */
export const GreetingText = fromJson(v.object({ title: v.nullable(Title), newAccountIds: Accounts }));
export type Greeting = v.InferOutput<typeof GreetingText>;
