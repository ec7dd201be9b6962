// What crosses the pipes between the core and the chat engine: JSON-RPC 2.0, one object a line.
import * as v from 'valibot';
import { matching, wholeNumber } from '../base/schema-rules';
import {
  AccountId,
  atMost,
  ClientMsgId,
  Count,
  DeviceLabel,
  Fingerprint,
  Hex,
  HexId,
  LinkCode,
  Ms,
  Seq,
  Sha256Hex,
  ShownLabel,
  textOf,
} from './chat-forms';
import { HVCHAT_LIMITS } from './chat-limits';
import {
  HVCHAT_CONNECTIONS,
  HVCHAT_CONVERSATION_KINDS,
  HVCHAT_LINK_STATES,
  HVCHAT_REPORT_REASONS,
  HVCHAT_SESSION_ENDS,
  HVCHAT_TOKEN_SCOPES,
  HvChatConversationViewSchema,
  HvChatDeviceViewSchema,
  HvChatIntegrityWarningSchema,
  HvChatMessageViewSchema,
} from './chat-records';

const Nothing = v.object({});
const SomeText = v.pipe(v.string(), v.nonEmpty());
const Title = textOf(1, HVCHAT_LIMITS.titleMax);
const Accounts = atMost(HVCHAT_LIMITS.accountsMax, AccountId);
const SomeAccounts = v.pipe(Accounts, v.nonEmpty());
/** Perhaps with a login, which is percent-encoded. */
const ProxyAddress = matching(/^(http|socks5):\/\/([^\s@/]*@)?(\[[0-9A-Fa-f:.]+\]|[A-Za-z0-9.-]+):\d{1,5}$/);
const QrText = textOf(1, 4_096);
const Labelled = v.object({ label: DeviceLabel });
const Device = v.object({ device_id: HexId });
const Conversation = v.object({ conversation_id: HexId });
const Privacy = v.object({ read_receipts: v.boolean() });
const inConversation = <Entries extends v.ObjectEntries>(entries: Entries) =>
  v.object({ conversation_id: HexId, ...entries });
/** One of the two must be there. */
const codeOrQr = { code: v.optional(LinkCode), qr: v.optional(QrText) };

export const HVCHAT_ENGINE_PARAMS = {
  init: v.object({
    db_path: SomeText,
    db_key_hex: Sha256Hex,
    account_id: AccountId,
    endpoint: v.object({ url: matching(/^wss?:\/\/./i), pins: atMost(2, Sha256Hex), proxy: v.optional(ProxyAddress) }),
    client_version: v.string(),
  }),
  'network.setProxy': v.object({ proxy: v.nullable(ProxyAddress) }),
  'network.nudge': Nothing,
  'status.read': Nothing,
  shutdown: Nothing,
  'enroll.first': Labelled,
  'devices.read': Nothing,
  'devices.revoke': Device,
  'devices.ackAdded': v.object({ ids: atMost(64, HexId) }),
  'link.startNew': Labelled,
  'link.cancel': Nothing,
  'link.preview': v.object(codeOrQr),
  'link.approve': v.object({ ...codeOrQr, sig_pub: Hex }),
  'identity.reset': Labelled,
  'conversations.read': Nothing,
  'conversations.readOne': Conversation,
  'conversations.create': v.object({
    kind: v.picklist(HVCHAT_CONVERSATION_KINDS),
    accounts: SomeAccounts,
    title: v.optional(Title),
  }),
  'conversations.setTitle': inConversation({ title: Title }),
  'conversations.addMembers': inConversation({ accounts: SomeAccounts }),
  'conversations.removeAccount': inConversation({ account_id: AccountId }),
  'conversations.leave': Conversation,
  'conversations.recreate': inConversation({ exclude_accounts: Accounts }),
  'conversations.setLocal': inConversation({
    muted: v.optional(v.boolean()),
    pinned: v.optional(v.boolean()),
    archived: v.optional(v.boolean()),
  }),
  'conversations.markRead': inConversation({ up_to_seq: Seq }),
  'conversations.setTyping': inConversation({ active: v.boolean() }),
  'messages.read': inConversation({
    before_seq: v.optional(Seq),
    after_seq: v.optional(Seq),
    limit: wholeNumber(1, HVCHAT_LIMITS.readLimitMax),
  }),
  'messages.send': inConversation({
    text: SomeText,
    reply_to: v.optional(Hex),
    mentions: v.optional(Accounts),
    client_msg_id: ClientMsgId,
  }),
  'messages.edit': inConversation({ target: Hex, text: SomeText }),
  'messages.delete': inConversation({ target: Hex }),
  'messages.deleteLocal': inConversation({ target: Hex }),
  'messages.react': inConversation({ target: Hex, emoji: textOf(1, HVCHAT_LIMITS.emojiMax), remove: v.boolean() }),
  'messages.retry': inConversation({ client_msg_id: Hex }),
  'messages.search': v.object({
    query: textOf(1, HVCHAT_LIMITS.queryMax),
    conversation_id: v.optional(HexId),
    limit: wholeNumber(1, HVCHAT_LIMITS.searchLimitMax),
  }),
  'safety.read': v.object({ account_id: AccountId }),
  'safety.setVerified': v.object({ account_id: AccountId, verified: v.boolean(), aik_fp: Fingerprint }),
  'identity.accept': v.object({ account_id: AccountId, aik_fp: Fingerprint }),
  'blocks.read': Nothing,
  'blocks.set': v.object({ account_id: AccountId, blocked: v.boolean() }),
  'privacy.read': Nothing,
  'privacy.set': Privacy,
  'reports.send': inConversation({
    account_id: AccountId,
    reason: v.picklist(HVCHAT_REPORT_REASONS),
    evidence: v.optional(atMost(HVCHAT_LIMITS.evidenceMax, Hex)),
  }),
};
export type EngineMethod = keyof typeof HVCHAT_ENGINE_PARAMS;

export const HVCHAT_ENGINE_RESULTS = {
  init: v.object({
    protocol: v.literal(1),
    engine_version: textOf(0, 64),
    identity: v.nullable(v.object({ account_id: AccountId, device_id: HexId })),
  }),
  'network.setProxy': Nothing,
  'network.nudge': Nothing,
  'status.read': v.object({
    connected: v.boolean(),
    connecting: v.boolean(),
    outbox: Count,
    enrolled: v.boolean(),
    holds_aik: v.boolean(),
    storage_warning: v.nullish(textOf(0, 64)),
  }),
  shutdown: Nothing,
  'enroll.first': Device,
  'devices.read': v.object({ devices: v.array(HvChatDeviceViewSchema) }),
  'devices.revoke': Nothing,
  'devices.ackAdded': Nothing,
  'link.startNew': v.object({ qr: QrText, code: LinkCode, expires_at_ms: Ms, sig_pub: Hex }),
  'link.cancel': v.object({ cancelled: v.boolean() }),
  'link.preview': v.object({ device_id: HexId, label: textOf(0, 256), sig_pub: Hex, expires_at_ms: Ms }),
  'link.approve': v.object({ device_id: HexId, label: ShownLabel }),
  'identity.reset': Device,
  'conversations.read': v.object({ conversations: v.array(HvChatConversationViewSchema) }),
  'conversations.readOne': v.object({ conversation: HvChatConversationViewSchema }),
  'conversations.create': Conversation,
  'conversations.setTitle': Nothing,
  'conversations.addMembers': Nothing,
  'conversations.removeAccount': Nothing,
  'conversations.leave': Nothing,
  'conversations.recreate': Conversation,
  'conversations.setLocal': Nothing,
  'conversations.markRead': Nothing,
  'conversations.setTyping': Nothing,
  'messages.read': v.object({ messages: v.array(HvChatMessageViewSchema), has_more: v.boolean() }),
  'messages.send': v.object({ client_msg_id: Hex }),
  'messages.edit': Nothing,
  'messages.delete': Nothing,
  'messages.deleteLocal': Nothing,
  'messages.react': Nothing,
  'messages.retry': Nothing,
  'messages.search': v.object({
    results: v.array(inConversation({ client_msg_id: Hex, seq: Seq, snippet: v.string(), sent_at_ms: Ms })),
  }),
  'safety.read': v.object({ digits: textOf(1, 512), qr: QrText, verified: v.boolean(), aik_fp: Fingerprint }),
  'safety.setVerified': Nothing,
  'identity.accept': Nothing,
  'blocks.read': v.object({ accounts: v.array(AccountId) }),
  'blocks.set': Nothing,
  'privacy.read': Privacy,
  'privacy.set': Privacy,
  'reports.send': Nothing,
} satisfies Record<EngineMethod, v.GenericSchema>;

export type EngineParams<Method extends EngineMethod> = v.InferOutput<(typeof HVCHAT_ENGINE_PARAMS)[Method]>;
export type EngineResult<Method extends EngineMethod> = v.InferOutput<(typeof HVCHAT_ENGINE_RESULTS)[Method]>;

const notify = v.optional(v.boolean());

export const HVCHAT_ENGINE_EVENTS = {
  'event.connection': v.object({ state: v.picklist(HVCHAT_CONNECTIONS), retry_in_ms: v.optional(Count) }),
  // `notify` may stand beside the message or inside it.
  'event.message': v.pipe(
    v.object({ message: v.object({ ...HvChatMessageViewSchema.entries, notify }), notify }),
    v.transform(({ message: { notify: inner, ...message }, notify: outer }) => ({
      message,
      notify: outer ?? inner ?? false,
    })),
  ),
  'event.conversation': v.object({ conversation: HvChatConversationViewSchema }),
  'event.conversationRemoved': Conversation,
  'event.typing': inConversation({ account_id: AccountId, active: v.boolean() }),
  'event.integrity': inConversation({ warning: HvChatIntegrityWarningSchema }),
  'event.identityChanged': v.object({
    account_id: AccountId,
    conversations: v.array(HexId),
    aik_fp: Fingerprint,
    rejected: v.boolean(),
  }),
  'event.devices': v.object({ devices: v.array(HvChatDeviceViewSchema), added: v.optional(HvChatDeviceViewSchema) }),
  'event.link': v.object({
    state: v.picklist(HVCHAT_LINK_STATES),
    class: v.optional(textOf(0, 128)),
    expires_at_ms: Ms,
  }),
  'event.sessionEnded': v.object({ reason: v.picklist(HVCHAT_SESSION_ENDS) }),
  'event.fatal': v.object({ class: textOf(0, 128) }),
};
export type EngineEventName = keyof typeof HVCHAT_ENGINE_EVENTS;
export type EngineEventParams<Name extends EngineEventName> = v.InferOutput<(typeof HVCHAT_ENGINE_EVENTS)[Name]>;

/** The engine's one request to the core. */
export const HvChatTokenGetSchema = v.object({ scope: v.nullable(v.picklist(HVCHAT_TOKEN_SCOPES)) });
export const CHAT_TOKEN_AUDIENCE = 'chatd';

export const RPC_DEFAULT_TIMEOUT_MS = 30_000;
export const RPC_LONG_TIMEOUT_MS = 120_000;
export const LONG_METHODS: readonly EngineMethod[] = [
  'init',
  'enroll.first',
  'link.startNew',
  'link.approve',
  'identity.reset',
  'conversations.create',
  'conversations.recreate',
  'conversations.addMembers',
];

export const rpcTimeoutFor = (method: EngineMethod) =>
  LONG_METHODS.includes(method) ? RPC_LONG_TIMEOUT_MS : RPC_DEFAULT_TIMEOUT_MS;
