// Requests of the built-in chat.
import * as v from 'valibot';
import { matching } from '../../base/schema-rules';
import { CHAT_LABEL_MAX_BYTES, deviceLabelProblem } from '../../chat/chat-labels';
import type { HvChatAccounts, HvChatState } from '../../chat/hvchat-state';
import { REQUESTS_BY_FEATURE, type RequestOf } from '../ui-messages';
import { LockSecretSchema, noArguments, type RequestArguments, someOf, text, UuidSchema } from './argument-rules';

/** One of the chat accounts on this computer. */
export const HvChatSlotSchema = matching(/^[0-9a-f]{12}$/);
const ConversationIdSchema = matching(/^[0-9a-f]{32}$/);

const MAX_KEPT_CONVERSATIONS = 200;
const byConversation = <const Kept extends v.GenericSchema<string>>(kept: Kept) =>
  v.pipe(
    v.record(ConversationIdSchema, kept),
    v.check((table) => Object.keys(table).length <= MAX_KEPT_CONVERSATIONS, 'terlalu banyak draf'),
  );

/** What was typed but not sent, and which messages it answers. */
export const KeptDraftsSchema = v.strictObject({
  accountId: UuidSchema,
  drafts: byConversation(text(1, 32_000)),
  replies: byConversation(matching(/^[A-Za-z0-9_-]{1,128}$/)),
});

const AccountLabelSchema = v.pipe(
  v.string(),
  v.maxLength(4 * CHAT_LABEL_MAX_BYTES),
  v.check((label) => deviceLabelProblem(label) === null, 'label akun tidak sah'),
  v.trim(),
);
const pin = v.nullable(LockSecretSchema);

// These requests get their rules together with the chat itself. Until then none of them reaches a handler.
const notYet = v.custom<readonly unknown[]>(() => false, 'percakapan belum tersedia');
const chatSessionArguments = Object.fromEntries(
  REQUESTS_BY_FEATURE.chatSession.map((request) => [request, notYet]),
) as Record<RequestOf<'chatSession'>, typeof notYet>;

export const chatArguments = {
  'hvchat:keepDrafts': v.strictTuple([HvChatSlotSchema, KeptDraftsSchema]),
  'hvchat:keptDrafts': noArguments,

  ...chatSessionArguments,

  'hvchat:readAccounts': noArguments,
  'hvchat:addAccountStart': v.strictTuple([v.nullable(v.strictObject({ relogin: HvChatSlotSchema }))]),
  'hvchat:addAccountCancel': noArguments,
  'hvchat:removeAccount': v.strictTuple([HvChatSlotSchema, v.strictObject({ deleteLocalData: v.boolean(), pin })]),
  'hvchat:setAccountPrefs': v.strictTuple([
    HvChatSlotSchema,
    someOf(
      v.partial(v.strictObject({ label: v.nullable(AccountLabelSchema), notify: v.boolean() })),
      'tidak ada yang diubah',
    ),
  ]),
  'hvchat:openSecurity': v.strictTuple([v.strictObject({ slot: HvChatSlotSchema })]),
} satisfies RequestArguments<'chatDrafts' | 'chatSession' | 'chatAccounts'>;

export type ChatAnswers = {
  'hvchat:keepDrafts': void;
  /** By slot. */
  'hvchat:keptDrafts': Readonly<Record<string, v.InferOutput<typeof KeptDraftsSchema>>>;

  'hvchat:readState': HvChatState;
  'hvchat:retryStart': HvChatState;

  'hvchat:readAccounts': HvChatAccounts;
  'hvchat:addAccountStart': unknown;
  'hvchat:addAccountCancel': unknown;
  'hvchat:removeAccount': unknown;
  'hvchat:setAccountPrefs': unknown;
  'hvchat:openSecurity': unknown;
} & Record<Exclude<RequestOf<'chatSession'>, 'hvchat:readState' | 'hvchat:retryStart'>, unknown>;

export type ChatEvents = {
  'hvchat:changed': unknown;
  'hvchat:event': unknown;
  'hvchat:open': unknown;
  'hvchat:accounts': HvChatAccounts;
};
