// What the account API answers. A field with a fallback may be damaged; any other spoils the whole answer.
import * as v from 'valibot';
import { APP_VERSION_PATTERN, isRecord, LOWER_UUID_PATTERN } from '../../../../shared/base/identifiers';
import { LANGS } from '../../../../shared/base/language';
import { matching, tolerantList, wholeNumber } from '../../../../shared/base/schema-rules';
import { TOKEN_PREFIXES } from '../../../../shared/base/token-prefixes';
import {
  TEAM_LIMITS,
  TEAM_MEMBER_ROLES,
  TEAM_MEMBER_STATUSES,
  teamDisplayName,
} from '../../../../shared/sharing/team-contract';

/**
 * Two groups of four capitals out of twenty: no vowels, no Y, no digits. Lower case does not
 * match.
 */
export const USER_CODE_RE = /^[BCDFGHJKLMNPQRSTVWXZ]{4}-[BCDFGHJKLMNPQRSTVWXZ]{4}$/;
const DESKTOP_LOGIN_SCOPES = ['full', 'chat'] as const;

const text = (min: number, max: number) => v.pipe(v.string(), v.minLength(min), v.maxLength(max));
/**
 * At least one character, and no control characters, so line breaks and tabs are refused as well.
 */
const printable = (max: number) => v.pipe(text(1, max), v.regex(/^\P{Cc}*$/u));
/**
 * The prefix followed by exactly 43 letters, digits, underscores or hyphens. The prefix becomes
 * part of a regular expression as it is, so it must not contain characters with a special meaning
 * there.
 */
const secret = (prefix = '') => matching(new RegExp(`^${prefix}[\\w-]{43}$`));
/**
 * Null, a missing field and a damaged value all come out as null; the caller cannot tell them
 * apart.
 */
const orNull = <Schema extends v.GenericSchema>(schema: Schema) => v.fallback(v.nullable(schema), null);
/**
 * Makes a damaged value look like a missing one. Wrapped around a nullable schema it still lets a
 * real null through.
 */
const orAbsent = <Schema extends v.GenericSchema>(schema: Schema) => v.fallback(v.optional(schema), undefined);
/**
 * Accepts a value of any type, a missing one as '', and leaves the decision to teamDisplayName. A
 * bad name thus comes out empty instead of costing the entry that carries it.
 */
const teamName = (max: number) =>
  v.pipe(
    v.optional(v.unknown(), ''),
    v.transform((name) => teamDisplayName(name, max)),
  );

export const Uuid = matching(LOWER_UUID_PATTERN);
export const AccessToken = secret(TOKEN_PREFIXES.accountAccess);
export const RefreshToken = secret(TOKEN_PREFIXES.accountRefresh);
const AppVersion = matching(APP_VERSION_PATTERN);
const Code = matching(/^[a-z][a-z0-9_]{0,63}$/);
/**
 * Stays the string that was sent; it is only made sure that Date.parse can read it.
 */
const Time = v.pipe(
  text(1, 64),
  v.check((time) => !Number.isNaN(Date.parse(time))),
);
const AccessLife = wholeNumber(60, 86_400);
const RefreshLife = wholeNumber(3_600, 31_536_000);

export const DeviceAuthStartSchema = v.object({
  device_code: secret(),
  user_code: matching(USER_CODE_RE),
  verification_uri: text(0, 200),
  verification_uri_complete: text(0, 220),
  expires_in: wholeNumber(60, 1_800),
  interval: wholeNumber(5, 60),
});
export type DeviceAuthStart = v.InferOutput<typeof DeviceAuthStartSchema>;

/**
 * An unknown locale becomes 'id', but an unknown status spoils the summary and with it the answer
 * around it.
 */
export const AccountSummarySchema = v.object({
  id: Uuid,
  email: text(3, 254),
  name: printable(100),
  locale: v.fallback(v.picklist(LANGS), 'id'),
  status: v.picklist(['active', 'suspended', 'pending_deletion', 'deleted']),
});

export const TokenResponseSchema = v.object({
  access_token: AccessToken,
  token_type: v.literal('Bearer'),
  expires_in: AccessLife,
  refresh_token: RefreshToken,
  refresh_expires_in: RefreshLife,
  desktop_client_id: Uuid,
  account: AccountSummarySchema,
  scope: orAbsent(v.picklist(DESKTOP_LOGIN_SCOPES)),
});
export type TokenResponse = v.InferOutput<typeof TokenResponseSchema>;

/** What the tokens of a further chat account must be before they are kept: a full login's are refused. */
export const ChatTokenResponseSchema = v.object({
  ...TokenResponseSchema.entries,
  account: v.object({ id: Uuid, email: orAbsent(text(3, 254)) }),
  scope: v.literal('chat'),
});
/** The same as they are read. Lenient, so that a login which is refused can still be revoked. */
export const ChatTokenWireSchema = v.object({
  ...ChatTokenResponseSchema.entries,
  scope: TokenResponseSchema.entries.scope,
  token_type: orAbsent(text(0, 16)),
  expires_in: v.fallback(AccessLife, 60),
  refresh_expires_in: v.fallback(RefreshLife, 5_184_000),
});

/** Whether the account may chat, and how many of its kind a computer may hold. */
export const ChatBetaSchema = v.object({ access: v.boolean(), accounts_max: orAbsent(wholeNumber(1, 5)) });

/**
 * A path on the portal's own host. The character after the first slash may not be another slash,
 * so "/" and "/a?b=1" pass while "//evil.example" fails and, through orNull, leaves the action
 * with a null path.
 */
const PortalPath = v.pipe(text(1, 512), v.regex(/^\/(?:[\w.~-][\w.~/?=&%#:@!$*+,;-]*)?$/));
/**
 * A damaged notice is dropped by itself, but more than twenty fail the list. No fallback surrounds
 * it, so that refuses the whole answer.
 */
export const NoticesSchema = tolerantList(
  v.object({
    code: Code,
    severity: v.fallback(v.picklist(['info', 'warning', 'critical']), 'info'),
    title: v.object({ id: printable(200), en: printable(200) }),
    body: v.object({ id: text(1, 2_000), en: text(1, 2_000) }),
    action: orNull(v.object({ kind: Code, path: orNull(PortalPath) })),
    expires_at: orNull(Time),
  }),
  20,
);

/**
 * The fingerprint is four groups of four from digits and capitals without I, L, O and U. In the
 * account's data one wrong field makes the whole key null.
 */
export const DeviceKeySchema = v.object({
  algorithm: v.literal('x25519'),
  public_key: secret(),
  fingerprint: matching(/^[0-9A-HJKMNP-TV-Z]{4}(?:-[0-9A-HJKMNP-TV-Z]{4}){3}$/),
  registered_at: Time,
});

const Role = v.picklist(TEAM_MEMBER_ROLES);
/**
 * A plain array, not a tolerant list: one bad member fails the roster, which then counts as
 * unknown. A shortened roster would look as if somebody had left the team.
 */
const TeamRosterSchema = v.object({
  version: wholeNumber(0, Number.MAX_SAFE_INTEGER),
  enabled: v.boolean(),
  members: v.pipe(v.array(v.object({ id: Uuid, name: teamName(100), role: Role })), v.maxLength(TEAM_LIMITS.rosterMax)),
});
/**
 * Read through a tolerant list, so a membership with a bad id, role or status is dropped alone. An
 * empty owner name becomes null.
 */
const TeamMembershipSchema = v.object({
  team_id: Uuid,
  name: teamName(60),
  owner_name: v.pipe(
    teamName(100),
    v.transform((name) => name || null),
  ),
  role: Role,
  status: v.picklist(TEAM_MEMBER_STATUSES),
  joined_at: v.fallback(text(20, 40), ''),
});
/** Absent means unknown. `team` is the one that this login owns, `teams` those that the account is a member of. */
export const DESKTOP_ME_TEAM_FIELDS = {
  team: orAbsent(v.nullable(TeamRosterSchema)),
  teams: orAbsent(tolerantList(TeamMembershipSchema, TEAM_LIMITS.maxTeams)),
};

/**
 * Only account, notices, min_supported_version, desktop_client and server_time can spoil the
 * answer. A version of '9' does so as the minimum, but as latest_version it merely becomes null.
 */
export const DesktopMeSchema = v.object({
  account: AccountSummarySchema,
  /** Absent means unknown. */
  has_password: orAbsent(v.boolean()),
  notices: NoticesSchema,
  min_supported_version: AppVersion,
  latest_version: orNull(AppVersion),
  desktop_client: v.object({ id: Uuid, name: text(1, 128), hub_device_id: orNull(Uuid) }),
  server_time: Time,
  incoming_transfers: v.fallback(wholeNumber(0, 100), 0),
  device_key: orNull(DeviceKeySchema),
  ...DESKTOP_ME_TEAM_FIELDS,
  config_versions: v.optional(v.unknown()),
});
export type DesktopMe = v.InferOutput<typeof DesktopMeSchema>;

/**
 * Two groups of five, without I, O, 0 and 1.
 */
export const HubPairingSchema = v.object({
  code: matching(/^[A-HJ-NP-Z2-9]{5}-[A-HJ-NP-Z2-9]{5}$/),
  expires_at: Time,
});
export const DataAdoptionSchema = v.object({ allowed: v.boolean() });
export const WebHandoffSchema = v.object({ url: text(0, 300), expires_at: Time });

/**
 * The limits hold for the envelope as a whole: a message of more than 4,096 characters costs the
 * code and the details too.
 */
const ErrorEnvelope = v.object({
  error: v.object({
    code: v.optional(text(0, 64)),
    message: v.optional(text(0, 4_096)),
    details: v.optional(v.unknown()),
  }),
});

/** The server's own message is never kept: nobody is shown a text from there. */
export function parseErrorEnvelope(raw: unknown) {
  // Does not throw on any parsed body. Undefined or a foreign shape gives null for both; a code
  // such as 'Not-Found' breaks the pattern and becomes null while the details stay.
  const checked = v.safeParse(ErrorEnvelope, raw);
  const { code, details } = checked.success ? checked.output.error : {};
  return { code: v.is(Code, code) ? code : null, details: isRecord(details) ? details : null };
}
