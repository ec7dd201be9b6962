// How a desktop gets its tokens, renews them and gives them back.
import * as v from 'valibot';
import { createAttemptLimit } from '../frame/attempt-limit';
import { userOf } from '../frame/caller';
import { type Clock, MINUTE_MS } from '../frame/clock';
import type { Routes } from '../frame/front-door';
import { readBody } from '../frame/request-body';
import { AppVersion, label, text, Uuid } from '../frame/rules';
import type { DeviceCodes } from './device-codes';
import type { LocalOwner } from './local-owner';
import type { Logins } from './logins';

export type SignInRoutesDeps = {
  clock: Clock;
  /** The origin of its pages. */
  portal: string;
  logins: Logins;
  deviceCodes: DeviceCodes;
  owner: LocalOwner;
};

const Start = v.object({
  install_id: Uuid,
  client: v.object({
    name: label(128),
    platform: label(32),
    arch: label(16),
    app_version: AppVersion,
    os_version: v.nullish(label(64)),
  }),
});
const Poll = v.object({ device_code: text(1, 128), install_id: Uuid });
const Refresh = v.object({ refresh_token: text(1, 128), install_id: Uuid, app_version: v.optional(AppVersion) });
const Logout = v.object({ reason: v.optional(v.picklist(['logout', 'chat_cascade'])) });

/** As the desktop gets it. */
export const describeCode = (
  { deviceCode, userCode, expiresInS, intervalS }: ReturnType<DeviceCodes['begin']>,
  portal: string,
) => ({
  device_code: deviceCode,
  user_code: userCode,
  verification_uri: `${portal}/device`,
  verification_uri_complete: `${portal}/device?code=${userCode}`,
  expires_in: expiresInS,
  interval: intervalS,
});

export function serveSignIn(routes: Routes, { clock, portal, logins, deviceCodes, owner }: SignInRoutesDeps) {
  const starts = createAttemptLimit(clock, { max: 60, spanMs: MINUTE_MS });

  routes.post('/v1/device-auth', async (call) => {
    const { install_id: installId, client } = await readBody(call, Start);
    const user = await userOf(call);
    starts.count(user);
    const { name, platform, app_version: appVersion } = client;
    const code = deviceCodes.begin({ installId, name, platform, appVersion });
    owner.consider(code.userCode, { user, installId });
    return call.json(describeCode(code, portal));
  });

  routes.post('/v1/device-auth/token', async (call) => {
    const body = await readBody(call, Poll);
    const user = await userOf(call);
    const tokens = deviceCodes.redeem(body.device_code, body.install_id);
    owner.signedIn(tokens.account, { user, installId: body.install_id });
    return call.json(tokens);
  });

  routes.post('/v1/token/refresh', async (call) => {
    const body = await readBody(call, Refresh);
    return call.json(logins.refresh(body.refresh_token, body.install_id, body.app_version));
  });

  routes.post('/v1/desktop/logout', async (call) => {
    const { login } = logins.authenticateAny(call.req.header('Authorization'));
    await readBody(call, Logout);
    logins.end(login.id, 'logout');
    return call.body(null, 204);
  });
}
