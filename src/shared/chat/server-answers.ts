// What the chat's part of the account API answers. The server's `chat_id` is given out as `account_id`.
import * as v from 'valibot';
import { wholeNumber } from '../base/schema-rules';
import { AccountId, DisplayNameWire, textOf, UsernameWire } from './chat-forms';

const Time = textOf(0, 64);
const nullWhenAbsent = <Schema extends v.GenericSchema>(schema: Schema) => v.nullish(schema, null);
const withAccountId = <Answer extends { chat_id: unknown }>({ chat_id, ...rest }: Answer) => ({
  account_id: chat_id as Answer['chat_id'],
  ...rest,
});

export const HvChatTokenSchema = v.object({ token: textOf(16, 4_096), expires_at: Time });

export const HvChatProfileSchema = v.pipe(
  v.object({
    chat_id: v.nullable(AccountId),
    username: v.nullable(UsernameWire),
    display_name: v.nullable(DisplayNameWire),
    suggested_display_name: nullWhenAbsent(DisplayNameWire),
    discoverable: v.boolean(),
    username_change_available_at: v.nullable(Time),
  }),
  v.transform((answer) => withAccountId(answer)),
);
export type HvChatProfile = v.InferOutput<typeof HvChatProfileSchema>;

export const HvChatLookupSchema = v.pipe(
  v.object({ chat_id: AccountId, username: UsernameWire, display_name: DisplayNameWire }),
  v.transform((answer) => withAccountId(answer)),
);
export type HvChatFoundUser = v.InferOutput<typeof HvChatLookupSchema>;

export const HvChatResolvedUserSchema = v.pipe(
  v.object({ chat_id: AccountId, username: nullWhenAbsent(UsernameWire), display_name: DisplayNameWire }),
  v.transform((answer) => withAccountId(answer)),
);
export type HvChatUser = v.InferOutput<typeof HvChatResolvedUserSchema>;

export const HvChatBetaSchema = v.pipe(
  v.object({
    access: v.boolean(),
    source: v.optional(v.unknown()),
    quota_open: v.boolean(),
    waitlisted: v.boolean(),
    position: nullWhenAbsent(wholeNumber(0, 100_000_000)),
    revoked: v.optional(v.boolean(), false),
  }),
  v.transform(({ access, source, quota_open, waitlisted, position, revoked }) => ({
    access,
    source: (['invite', 'quota'] as const).find((known) => access && known === source) ?? null,
    quota_open,
    waitlisted,
    position: waitlisted ? position : null,
    revoked: revoked && !access,
  })),
);
export type HvChatBeta = v.InferOutput<typeof HvChatBetaSchema>;

export const HvChatResetStatusSchema = v.object({
  status: v.picklist(['none', 'pending', 'ready', 'code_issued', 'issued']),
  requested_at: v.nullable(Time),
  available_at: v.nullable(Time),
  expires_at: v.nullable(Time),
  code_expires_at: nullWhenAbsent(Time),
  issued_at: nullWhenAbsent(Time),
});
export type HvChatResetStatus = v.InferOutput<typeof HvChatResetStatusSchema>;
