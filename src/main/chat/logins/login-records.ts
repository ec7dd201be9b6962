// What is kept of the chat accounts on this computer. All of it lies sealed.
import * as v from 'valibot';
import { listOf, matching, wholeNumber } from '../../../shared/base/schema-rules';
import { HVCHAT_ACCOUNTS_LIMITS, HVCHAT_SLOT_PATTERN } from '../../../shared/chat/account-limits';
import { DeviceLabel } from '../../../shared/chat/chat-forms';
import { AccessToken, RefreshToken, Uuid } from '../../online/account/api/wire-formats';
import { Milliseconds } from '../../online/account/session/session-record';

export const CASCADE_REASONS = ['logout', 'ended', 'wipe', 'orphan'] as const;
export const REVOKE_REASONS = ['logout', 'chat_cascade'] as const;
/** Of accounts that were the primary one here at some time. */
export const MAX_PRIMARY_ENTRIES = 5;
const { hardMax } = HVCHAT_ACCOUNTS_LIMITS;
const MAX_ENTRIES = MAX_PRIMARY_ENTRIES + hardMax + 6;

const Slot = matching(HVCHAT_SLOT_PATTERN);
const Digest = matching(/^[\w-]{43}$/);
const Epoch = v.pipe(Milliseconds, v.minValue(0));

// What the user chose; when it is damaged, the login is still good.
const Meta = {
  label: v.fallback(v.nullable(DeviceLabel), null),
  notify: v.fallback(v.boolean(), true),
  addedAt: Epoch,
};
/** The first letter and the domain are all that is kept of an address. */
export const EmailHint = v.pipe(matching(/^[^\s@]{0,3}\*{3}@[^\s@]+$/), v.maxLength(254));
const ChatAccount = v.object({ id: Uuid, emailHint: v.fallback(v.nullable(EmailHint), null) });
/** The primary sign-in under which the account was added. It belongs to no other. */
const Parent = v.object({ digest: Digest, clientId: Uuid });

const PrimaryEntry = v.object({ role: v.literal('primary'), slot: Slot, digest: Digest, ...Meta });
const ExtraEntry = v.object({
  role: v.literal('extra'),
  slot: Slot,
  digest: Digest,
  account: ChatAccount,
  parent: Parent,
  /** Its tokens are gone. It stays in the list, so that the user can sign in again. */
  ended: v.boolean(),
  ...Meta,
});

export const IndexSchema = v.object({
  v: v.literal(1),
  slots: listOf(v.variant('role', [PrimaryEntry, ExtraEntry]), 0, MAX_ENTRIES),
  /** Whether the account with this digest may chat, and the most accounts that the server was heard to allow. */
  primaryBeta: v.nullable(
    v.object({ digest: Digest, access: v.boolean(), maxSeen: v.nullable(wholeNumber(1, hardMax)) }),
  ),
  /** Accounts are being signed out. It stands here from before the first until after the last. */
  cascade: v.nullable(v.object({ reason: v.picklist(CASCADE_REASONS), at: Epoch, all: v.boolean() })),
});

export const SlotFileSchema = v.object({
  v: v.literal(2),
  slot: Slot,
  account: ChatAccount,
  parent: Parent,
  meta: v.object(Meta),
  /** Null: the login has ended. */
  login: v.nullable(
    v.object({
      desktopClientId: Uuid,
      accessToken: AccessToken,
      accessExpiresAt: Milliseconds,
      refreshToken: RefreshToken,
      refreshExpiresAt: Milliseconds,
    }),
  ),
  savedAt: v.pipe(v.string(), v.maxLength(64)),
});

export const RevokeItemSchema = v.object({
  refreshToken: RefreshToken,
  expiresAt: Milliseconds,
  reason: v.picklist(REVOKE_REASONS),
  at: Epoch,
  /** A login that was just issued, and may be saved yet. */
  origin: v.optional(v.literal('issued')),
});
export const RevokeFileSchema = v.object({ v: v.literal(1), items: listOf(v.unknown(), 0, 64) });

export type PrimaryEntry = v.InferOutput<typeof PrimaryEntry>;
export type ExtraEntry = v.InferOutput<typeof ExtraEntry>;
export type LoginIndex = v.InferOutput<typeof IndexSchema>;
export type Cascade = NonNullable<LoginIndex['cascade']>;
export type SlotFile = v.InferOutput<typeof SlotFileSchema>;
export type SlotLogin = NonNullable<SlotFile['login']>;
export type RevokeItem = v.InferOutput<typeof RevokeItemSchema>;
export type RevokeReason = RevokeItem['reason'];
