// A sign-in as it is kept: its two tokens, and what the account API last told of the account.
import * as v from 'valibot';
import { wholeNumber } from '../../../../shared/base/schema-rules';
import {
  AccessToken,
  AccountSummarySchema,
  DESKTOP_ME_TEAM_FIELDS,
  type DesktopMe,
  DeviceKeySchema,
  NoticesSchema,
  RefreshToken,
  type TokenResponse,
  Uuid,
} from '../api/wire-formats';
import type { DesktopMeInfo } from '../contract';

const shortText = (max: number) => v.pipe(v.string(), v.maxLength(max));
export const Milliseconds = v.pipe(v.number(), v.finite());

const ProfileSchema = v.object({
  account: AccountSummarySchema,
  notices: NoticesSchema,
  minSupportedVersion: v.nullable(shortText(32)),
  latestVersion: v.nullable(shortText(32)),
  lastSyncedAt: v.nullable(shortText(64)),
  /** The server's clock less ours. */
  serverOffsetMs: Milliseconds,
  incomingTransfers: wholeNumber(0, 100),
  deviceKey: v.nullable(DeviceKeySchema),
  hubDeviceId: v.nullable(Uuid),
  ...DESKTOP_ME_TEAM_FIELDS,
});
export type Profile = v.InferOutput<typeof ProfileSchema>;

export const SessionSchema = v.object({
  v: v.literal(1),
  accountId: Uuid,
  /** Each sign-in has a new one. */
  desktopClientId: Uuid,
  accessToken: AccessToken,
  accessExpiresAt: Milliseconds,
  refreshToken: RefreshToken,
  refreshExpiresAt: Milliseconds,
  profile: ProfileSchema,
  savedAt: shortText(64),
});
export type AccountSession = v.InferOutput<typeof SessionSchema>;

/** A session, or a device of the hub. */
type OfLogin = { readonly accountId?: string | null; readonly desktopClientId?: string | null } | null;
export const isSameLogin = (a: OfLogin, b: OfLogin) =>
  a !== null && b !== null && a.accountId === b.accountId && a.desktopClientId === b.desktopClientId;

export function applyTokens(
  before: AccountSession | null,
  { data, serverDateMs }: { data: TokenResponse; serverDateMs: number | null },
  now: number,
): AccountSession {
  const login = { accountId: data.account.id, desktopClientId: data.desktop_client_id };
  const known = before && isSameLogin(before, login) ? before.profile : null;
  return {
    v: 1,
    ...login,
    accessToken: data.access_token,
    accessExpiresAt: now + data.expires_in * 1_000,
    refreshToken: data.refresh_token,
    refreshExpiresAt: now + data.refresh_expires_in * 1_000,
    profile: {
      notices: [],
      minSupportedVersion: null,
      latestVersion: null,
      lastSyncedAt: null,
      serverOffsetMs: (serverDateMs ?? now) - now,
      incomingTransfers: 0,
      deviceKey: null,
      hubDeviceId: null,
      ...known,
      account: data.account,
    },
    savedAt: new Date(now).toISOString(),
  };
}

export const applyMe = (before: Profile, me: DesktopMe, now: number): Profile => ({
  account: me.account,
  notices: me.notices,
  minSupportedVersion: me.min_supported_version,
  latestVersion: me.latest_version,
  lastSyncedAt: new Date(now).toISOString(),
  serverOffsetMs: Date.parse(me.server_time) - now,
  incomingTransfers: me.incoming_transfers,
  deviceKey: me.device_key,
  hubDeviceId: me.desktop_client.hub_device_id,
  team: me.team === undefined ? before.team : me.team,
  teams: me.teams,
});

/** Null until the server has told of it. */
export function desktopMeOf(session: AccountSession | null): DesktopMeInfo | null {
  if (!session?.profile.lastSyncedAt) return null;
  const { incomingTransfers, deviceKey, lastSyncedAt: fetchedAt, team, teams } = session.profile;
  const { desktopClientId } = session;
  return structuredClone({ desktopClientId, incomingTransfers, deviceKey, fetchedAt, team, teams });
}
