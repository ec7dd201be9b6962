// What a signed-in desktop asks about its chat account.
import type { Context } from 'hono';
import * as v from 'valibot';
import type { Account } from '../account/accounts';
import type { DeviceCodes } from '../account/device-codes';
import type { Logins } from '../account/logins';
import { describeCode } from '../account/sign-in-routes';
import { createAttemptLimit } from '../frame/attempt-limit';
import { type Clock, MINUTE_MS } from '../frame/clock';
import type { Routes } from '../frame/front-door';
import { accountSuspended, notFound, Refusal } from '../frame/refusal';
import { readBody } from '../frame/request-body';
import { listOf, text, Uuid } from '../frame/rules';
import type { Beta } from './beta';
import type { ChatTokens } from './chat-tokens';
import type { DesktopAccounts } from './desktop-accounts';
import type { Profile, Profiles } from './profiles';
import type { Resets } from './resets';

export type ChatRoutesDeps = {
  clock: Clock;
  portal: string;
  logins: Pick<Logins, 'authenticate' | 'authenticateAny'>;
  deviceCodes: Pick<DeviceCodes, 'begin'>;
  desktopAccounts: DesktopAccounts;
  beta: Beta;
  profiles: Profiles;
  resets: Resets;
  tokens: ChatTokens;
};

const TokenWish = v.object({ enroll: v.optional(v.boolean()), reset_code: v.optional(text(1, 32)) });
const ProfilePatch = v.object({ discoverable: v.optional(v.boolean()), display_name: v.optional(text(0, 400)) });

const asUser = ({ chatId, username, displayName }: Profile) => ({
  chat_id: chatId,
  username,
  display_name: displayName,
});

export function serveChatDesktop(routes: Routes, deps: ChatRoutesDeps) {
  const { clock, portal, logins, deviceCodes, desktopAccounts, beta, profiles, resets, tokens } = deps;
  /** People cannot be browsed, not by guessing either. */
  const lookups = createAttemptLimit(clock, { max: 30, spanMs: MINUTE_MS });

  function callerOf(call: Context) {
    const caller = logins.authenticateAny(call.req.header('Authorization'));
    if (caller.account.status !== 'active') throw accountSuspended();
    return caller;
  }

  function memberOf(call: Context) {
    const { login, account } = callerOf(call);
    desktopAccounts.checkParent(login);
    beta.check(account.id);
    return account;
  }

  routes.post('/v1/desktop/chat-accounts/device-auth', (call) => {
    const { login } = logins.authenticate(call.req.header('Authorization'));
    desktopAccounts.checkStart(login);
    return call.json(describeCode(deviceCodes.begin(login, login.id), portal));
  });

  function ownProfile({ id, name }: Account) {
    const profile = profiles.of(id);
    return {
      ...asUser(profile),
      suggested_display_name: profiles.suggestDisplayName(name),
      discoverable: profile.isDiscoverable === 1,
      username_change_available_at: profiles.renameAvailableAt(profile),
    };
  }

  routes.get('/v1/desktop/chat/beta', (call) => call.json(beta.read(callerOf(call).account.id)));
  routes.post('/v1/desktop/chat/beta/join', (call) => call.json(beta.join(callerOf(call).account.id)));

  routes.post('/v1/desktop/chat-token', async (call) => {
    const { id } = memberOf(call);
    const { enroll, reset_code } = await readBody(call, TokenWish);
    const chatId = profiles.ensureChatId(id);
    if ((enroll || reset_code) && !profiles.of(id).displayName) {
      throw new Refusal(409, 'chat_display_name_required', 'Approve a display name first.');
    }
    if (reset_code) return call.json(await tokens.issue(chatId, 'chat.reset', resets.redeem(id, reset_code)));
    return call.json(await tokens.issue(chatId, enroll ? 'chat.enroll' : null));
  });

  routes.get('/v1/desktop/chat/profile', (call) => call.json(ownProfile(memberOf(call))));

  routes.patch('/v1/desktop/chat/profile', async (call) => {
    const account = memberOf(call);
    const { discoverable, display_name } = await readBody(call, ProfilePatch);
    if (display_name !== undefined) profiles.setDisplayName(account.id, display_name);
    if (discoverable !== undefined) profiles.setDiscoverable(account.id, discoverable);
    return call.json(ownProfile(account));
  });

  routes.put('/v1/desktop/chat/username', async (call) => {
    const account = memberOf(call);
    const { username } = await readBody(call, v.object({ username: text(0, 64) }));
    profiles.setUsername(account.id, username, { mayRename: false });
    return call.json(ownProfile(account));
  });

  routes.get('/v1/desktop/chat/users/lookup', (call) => {
    const wasFound = lookups.count(memberOf(call).id);
    const profile = profiles.withUsername(call.req.query('u') ?? '');
    if (!profile?.chatId || !profile.displayName || !profile.isDiscoverable) throw notFound();
    wasFound();
    return call.json(asUser(profile));
  });

  routes.post('/v1/desktop/chat/users/resolve', async (call) => {
    memberOf(call);
    const { chat_ids } = await readBody(call, v.object({ chat_ids: listOf(Uuid, 50) }));
    const found = chat_ids.flatMap((chatId) => profiles.withChatId(chatId) ?? []);
    return call.json({ items: found.filter(({ displayName }) => displayName).map(asUser) });
  });

  routes.get('/v1/desktop/chat/reset', (call) => call.json(resets.read(memberOf(call).id)));

  routes.delete('/v1/desktop/chat/reset', (call) => {
    const { id } = memberOf(call);
    logins.authenticate(call.req.header('Authorization')); // an identity is not for a further account to decide on
    resets.cancel(id);
    return call.body(null, 204);
  });
}
