// Requests of the built-in chat.
import * as v from 'valibot';
import { matching } from '../../base/schema-rules';
import { AccountId, atMost, ClientMsgId, Fingerprint, Hex, HexId, LinkCode, Seq, textOf } from '../../chat/chat-forms';
import { CHAT_LABEL_MAX_BYTES, deviceLabelProblem } from '../../chat/chat-labels';
import { HVCHAT_LIMITS } from '../../chat/chat-limits';
import { HVCHAT_CONVERSATION_KINDS, HVCHAT_REPORT_REASONS } from '../../chat/chat-records';
import type { HvChatFailure, HvChatResult } from '../../chat/chat-result';
import type { EngineResult } from '../../chat/engine-protocol';
import type { HvChatEvent, HvChatPendingItem } from '../../chat/hvchat-events';
import type { HvChatAccounts, HvChatAddLogin, HvChatState } from '../../chat/hvchat-state';
import type {
  HvChatBeta,
  HvChatFoundUser,
  HvChatProfile,
  HvChatResetStatus,
  HvChatUser,
} from '../../chat/server-answers';
import type { RequestOf } from '../ui-messages';
import { LockSecretSchema, noArguments, type RequestArguments, someOf, text, trimmedText } from './argument-rules';

/** One of the chat accounts on this computer. */
export const HvChatSlotSchema = matching(/^[0-9a-f]{12}$/);

const MAX_KEPT_CONVERSATIONS = 200;
const byConversation = <const Kept extends v.GenericSchema>(kept: Kept) =>
  v.pipe(
    v.record(HexId, kept),
    v.check((table) => Object.keys(table).length <= MAX_KEPT_CONVERSATIONS, 'terlalu banyak draf'),
  );

const KeptText = text(1, HVCHAT_LIMITS.textMax);
const KeptTarget = matching(/^[A-Za-z0-9_-]{1,128}$/);

/** What was typed but not sent, and which messages it answers. */
export const KeptDraftsSchema = v.strictObject({
  accountId: AccountId,
  drafts: byConversation(KeptText),
  replies: byConversation(KeptTarget),
  /** New texts of sent messages. The draft that one of them has displaced is among the others. */
  edits: v.optional(byConversation(v.strictObject({ targetId: KeptTarget, text: KeptText }))),
  /** Usernames of those whom a draft mentions, by account. */
  picked: v.optional(byConversation(v.record(AccountId, text(1, HVCHAT_LIMITS.usernameInputMax)))),
});
export type KeptDrafts = v.InferOutput<typeof KeptDraftsSchema>;

const labelOf = (maxLength: number, problem: string) =>
  v.pipe(
    v.string(),
    v.maxLength(maxLength),
    v.check((label) => deviceLabelProblem(label) === null, problem),
    v.trim(),
  );
const AccountLabel = labelOf(4 * CHAT_LABEL_MAX_BYTES, 'label akun tidak sah');
const DeviceLabel = labelOf(4 * HVCHAT_LIMITS.labelMax, 'nama perangkat tidak sah');

const pin = v.nullable(LockSecretSchema);
const Accounts = atMost(HVCHAT_LIMITS.accountsMax, AccountId);
const SomeAccounts = v.pipe(Accounts, v.nonEmpty());
const MessageText = textOf(1, HVCHAT_LIMITS.textMax);
const Title = trimmedText(1, HVCHAT_LIMITS.titleMax);
const Username = trimmedText(1, HVCHAT_LIMITS.usernameInputMax);
const upTo = (max: number) => v.pipe(v.number(), v.integer(), v.minValue(1), v.maxValue(max));
const oneConversation = v.strictTuple([HexId]);
const oneMessage = v.strictTuple([HexId, Hex]);
const oneLinkCode = v.strictTuple([v.strictObject({ code: LinkCode })]);

/** The arguments behind the slot, as the chat of one account gets them. */
export const HVCHAT_INVOKE_ARG_SCHEMAS = {
  'hvchat:readState': noArguments,
  'hvchat:retryStart': noArguments,
  'hvchat:resetLocalData': noArguments,
  /** The conversation that is on the screen. */
  'hvchat:setViewing': v.strictTuple([v.nullable(HexId)]),

  'hvchat:readProfile': noArguments,
  'hvchat:setDiscoverable': v.strictTuple([v.boolean()]),
  'hvchat:setDisplayName': v.strictTuple([trimmedText(1, HVCHAT_LIMITS.displayNameInputMax)]),
  'hvchat:claimUsername': v.strictTuple([Username]),
  'hvchat:lookupUser': v.strictTuple([Username]),
  'hvchat:resolveUsers': v.strictTuple([Accounts]),
  'hvchat:readBeta': noArguments,
  'hvchat:joinBeta': noArguments,

  'hvchat:enrollFirst': v.strictTuple([DeviceLabel]),
  'hvchat:readDevices': noArguments,
  'hvchat:revokeDevice': v.strictTuple([HexId]),
  'hvchat:linkStartNew': v.strictTuple([DeviceLabel]),
  'hvchat:linkCancel': noArguments,
  'hvchat:linkPreview': oneLinkCode,
  'hvchat:linkApprove': oneLinkCode,
  'hvchat:readResetStatus': noArguments,
  'hvchat:cancelReset': noArguments,
  'hvchat:identityReset': v.strictTuple([
    v.strictObject({ label: DeviceLabel, code: trimmedText(1, HVCHAT_LIMITS.resetCodeMax) }),
  ]),

  'hvchat:readConversations': noArguments,
  'hvchat:readConversation': oneConversation,
  'hvchat:createConversation': v.strictTuple([
    v.strictObject({
      kind: v.picklist(HVCHAT_CONVERSATION_KINDS),
      accounts: SomeAccounts,
      title: v.optional(Title),
    }),
  ]),
  'hvchat:setConversationTitle': v.strictTuple([HexId, Title]),
  'hvchat:addMembers': v.strictTuple([HexId, SomeAccounts]),
  'hvchat:removeMember': v.strictTuple([HexId, AccountId]),
  'hvchat:leaveConversation': oneConversation,
  /** The accounts are left out of the new group. */
  'hvchat:recreateConversation': v.strictTuple([HexId, Accounts]),
  'hvchat:setConversationLocal': v.strictTuple([
    HexId,
    v.partial(v.strictObject({ muted: v.boolean(), pinned: v.boolean(), archived: v.boolean() })),
  ]),
  'hvchat:markRead': v.strictTuple([HexId, Seq]),
  'hvchat:setTyping': v.strictTuple([HexId, v.boolean()]),

  'hvchat:readMessages': v.strictTuple([
    v.strictObject({
      conversation_id: HexId,
      before_seq: v.optional(Seq),
      after_seq: v.optional(Seq),
      limit: upTo(HVCHAT_LIMITS.readLimitMax),
    }),
  ]),
  'hvchat:sendMessage': v.strictTuple([
    v.strictObject({
      conversation_id: HexId,
      text: MessageText,
      reply_to: v.optional(Hex),
      mentions: v.optional(Accounts),
      client_msg_id: v.optional(ClientMsgId),
    }),
  ]),
  'hvchat:editMessage': v.strictTuple([HexId, Hex, MessageText]),
  'hvchat:deleteMessage': oneMessage,
  'hvchat:deleteMessageLocal': oneMessage,
  /** The last one: take the reaction away. */
  'hvchat:reactMessage': v.strictTuple([HexId, Hex, textOf(1, HVCHAT_LIMITS.emojiMax), v.boolean()]),
  'hvchat:retryMessage': oneMessage,
  'hvchat:readPending': oneConversation,
  'hvchat:discardPending': v.strictTuple([HexId, ClientMsgId]),
  'hvchat:ackLostSends': noArguments,
  'hvchat:ackDiscardedSent': noArguments,
  'hvchat:ackStorageWarning': noArguments,
  'hvchat:searchMessages': v.strictTuple([
    v.strictObject({
      query: trimmedText(1, HVCHAT_LIMITS.queryMax),
      conversation_id: v.optional(HexId),
      limit: upTo(HVCHAT_LIMITS.searchLimitMax),
    }),
  ]),

  'hvchat:readSafety': v.strictTuple([AccountId]),
  /** The fingerprint is the one that the user was shown. */
  'hvchat:setVerified': v.strictTuple([AccountId, v.boolean(), Fingerprint]),
  'hvchat:acceptIdentity': v.strictTuple([AccountId, Fingerprint]),
  'hvchat:readBlocks': noArguments,
  'hvchat:setBlocked': v.strictTuple([AccountId, v.boolean()]),
  'hvchat:readPrivacy': noArguments,
  'hvchat:setPrivacy': v.strictTuple([v.strictObject({ read_receipts: v.boolean() })]),
  'hvchat:sendReport': v.strictTuple([
    v.strictObject({
      conversation_id: HexId,
      account_id: AccountId,
      reason: v.picklist(HVCHAT_REPORT_REASONS),
      evidence: v.optional(atMost(HVCHAT_LIMITS.evidenceMax, Hex)),
    }),
  ]),
} satisfies RequestArguments<'chatSession'>;
export type SessionArguments<Channel extends RequestOf<'chatSession'>> = v.InferOutput<
  (typeof HVCHAT_INVOKE_ARG_SCHEMAS)[Channel]
>;

type Tuples = Readonly<Record<string, v.StrictTupleSchema<v.TupleItems, undefined>>>;
type Slotted<Schemas extends Tuples> = {
  [Name in keyof Schemas]: v.StrictTupleSchema<[typeof HvChatSlotSchema, ...Schemas[Name]['items']], undefined>;
};

/** The same tuples with the slot in front, as the page sends them. */
export const slottedArgs = <Schemas extends Tuples>(schemas: Schemas) =>
  Object.fromEntries(
    Object.entries(schemas).map(([name, { items }]) => [name, v.strictTuple([HvChatSlotSchema, ...items])]),
  ) as unknown as Slotted<Schemas>;

export const chatArguments = {
  'hvchat:keepDrafts': v.strictTuple([HvChatSlotSchema, KeptDraftsSchema]),
  'hvchat:handedDraftsOver': noArguments,
  'hvchat:keptDrafts': noArguments,

  ...slottedArgs(HVCHAT_INVOKE_ARG_SCHEMAS),
  'hvchat:resetLocalData': v.strictTuple([HvChatSlotSchema, v.strictObject({ pin })]),

  'hvchat:readAccounts': noArguments,
  'hvchat:addAccountStart': v.strictTuple([v.nullable(v.strictObject({ relogin: HvChatSlotSchema }))]),
  'hvchat:addAccountCancel': noArguments,
  'hvchat:removeAccount': v.strictTuple([HvChatSlotSchema, v.strictObject({ deleteLocalData: v.boolean(), pin })]),
  'hvchat:setAccountPrefs': v.strictTuple([
    HvChatSlotSchema,
    someOf(
      v.partial(v.strictObject({ label: v.nullable(AccountLabel), notify: v.boolean() })),
      'tidak ada yang diubah',
    ),
  ]),
  'hvchat:openSecurity': v.strictTuple([v.strictObject({ slot: HvChatSlotSchema })]),
} satisfies RequestArguments<'chatDrafts' | 'chatSession' | 'chatAccounts'>;

/** What the chat of one account answers. Without such an account, most requests answer "unavailable". */
type SessionAnswers = {
  'hvchat:readState': HvChatState;
  'hvchat:retryStart': HvChatState;
  'hvchat:resetLocalData': HvChatResult<HvChatState>;
  'hvchat:setViewing': void;

  'hvchat:readProfile': HvChatResult<HvChatProfile>;
  'hvchat:setDiscoverable': HvChatResult<HvChatProfile>;
  'hvchat:setDisplayName': HvChatResult<HvChatProfile>;
  'hvchat:claimUsername': HvChatResult<HvChatProfile>;
  /** Null when nobody has that name. */
  'hvchat:lookupUser': HvChatResult<HvChatFoundUser | null>;
  /** Without those whom nobody knows. */
  'hvchat:resolveUsers': HvChatResult<HvChatUser[]>;
  'hvchat:readBeta': HvChatResult<HvChatBeta>;
  'hvchat:joinBeta': HvChatResult<HvChatBeta>;

  'hvchat:enrollFirst': HvChatResult<EngineResult<'enroll.first'>>;
  'hvchat:readDevices': HvChatResult<EngineResult<'devices.read'>>;
  'hvchat:revokeDevice': HvChatResult;
  'hvchat:linkStartNew': HvChatResult<Omit<EngineResult<'link.startNew'>, 'sig_pub'>>;
  'hvchat:linkCancel': HvChatResult;
  'hvchat:linkPreview': HvChatResult<Omit<EngineResult<'link.preview'>, 'sig_pub'>>;
  'hvchat:linkApprove': HvChatResult<EngineResult<'link.approve'>>;
  'hvchat:readResetStatus': HvChatResult<HvChatResetStatus>;
  'hvchat:cancelReset': HvChatResult;
  'hvchat:identityReset': HvChatResult<EngineResult<'identity.reset'>>;

  'hvchat:readConversations': HvChatResult<EngineResult<'conversations.read'>>;
  'hvchat:readConversation': HvChatResult<EngineResult<'conversations.readOne'>>;
  'hvchat:createConversation': HvChatResult<EngineResult<'conversations.create'>>;
  'hvchat:setConversationTitle': HvChatResult;
  'hvchat:addMembers': HvChatResult;
  'hvchat:removeMember': HvChatResult;
  'hvchat:leaveConversation': HvChatResult;
  'hvchat:recreateConversation': HvChatResult<EngineResult<'conversations.recreate'>>;
  'hvchat:setConversationLocal': HvChatResult;
  'hvchat:markRead': HvChatResult;
  'hvchat:setTyping': HvChatResult;

  'hvchat:readMessages': HvChatResult<EngineResult<'messages.read'>>;
  'hvchat:sendMessage': HvChatResult<EngineResult<'messages.send'>>;
  'hvchat:editMessage': HvChatResult;
  'hvchat:deleteMessage': HvChatResult;
  'hvchat:deleteMessageLocal': HvChatResult;
  'hvchat:reactMessage': HvChatResult;
  'hvchat:retryMessage': HvChatResult;
  'hvchat:readPending': HvChatResult<{ pending: HvChatPendingItem[] }>;
  'hvchat:discardPending': HvChatResult;
  'hvchat:ackLostSends': null;
  'hvchat:ackDiscardedSent': null;
  'hvchat:ackStorageWarning': HvChatResult;
  'hvchat:searchMessages': HvChatResult<EngineResult<'messages.search'>>;

  'hvchat:readSafety': HvChatResult<EngineResult<'safety.read'>>;
  'hvchat:setVerified': HvChatResult;
  'hvchat:acceptIdentity': HvChatResult;
  'hvchat:readBlocks': HvChatResult<EngineResult<'blocks.read'>>;
  'hvchat:setBlocked': HvChatResult;
  'hvchat:readPrivacy': HvChatResult<EngineResult<'privacy.read'>>;
  'hvchat:setPrivacy': HvChatResult<EngineResult<'privacy.set'>>;
  'hvchat:sendReport': HvChatResult;
};

export type ChatAnswers = SessionAnswers & {
  'hvchat:keepDrafts': void;
  /** After `hvchat:handDraftsOver`: the page has nothing more to keep. */
  'hvchat:handedDraftsOver': void;
  /** By slot. */
  'hvchat:keptDrafts': Readonly<Record<string, KeptDrafts>>;

  'hvchat:readAccounts': HvChatAccounts;
  'hvchat:addAccountStart': HvChatResult<HvChatAddLogin>;
  'hvchat:addAccountCancel': null;
  'hvchat:removeAccount': HvChatResult;
  'hvchat:setAccountPrefs': HvChatResult;
  /** "plain": the browser page does not know yet who the user is. */
  'hvchat:openSecurity': { ok: true; mode: 'plain' | 'handoff' } | HvChatFailure;
};

export type ChatEvents = {
  'hvchat:changed': { readonly slot: string; readonly state: HvChatState };
  'hvchat:event': { readonly slot: string; readonly event: HvChatEvent };
  /** Null: show the account itself. */
  'hvchat:open': { readonly slot: string; readonly conversationId: string | null };
  'hvchat:accounts': HvChatAccounts;
};
export type ChatDraftEvents = {
  /** The application ends. */
  'hvchat:handDraftsOver': null;
};
