// An account that is signed in at a local server, and fetches chat tokens over HTTP as the core does.
import { randomUUID } from 'node:crypto';
import type { HvChatTokenScope } from '../../shared/chat/chat-records';
import type { EngineTokenReply } from '../../shared/chat/chat-result';
import { portalOf } from '../desk/terminal';
import { beginSignIn, call } from '../fixtures/scripted-desktop';
import type { TestServer } from '../fixtures/test-server';

export type ChatAccount = Awaited<ReturnType<typeof signUpForChat>>;

export function signIn(rig: TestServer, name: string) {
  const { id: accountId } = rig.server.accounts.create({ email: `${randomUUID()}@example.org`, name });
  const { access_token } = rig.server.logins.begin(accountId, {
    installId: randomUUID(),
    name,
    platform: 'linux',
    appVersion: '1.0.0',
  });

  return { accountId, api: apiFor(rig.origin, access_token) };
}

const apiFor = (origin: string, token: string) => (method: string, path: string, body?: object) =>
  call(origin, `/v1/desktop/${path}`, { method, token, body });
type Api = ReturnType<typeof apiFor>;

async function joinChat(api: Api, name: string) {
  await api('POST', 'chat/beta/join');
  await api('PATCH', 'chat/profile', { display_name: name });
}

async function fetchToken(api: Api, wish: object): Promise<EngineTokenReply> {
  const answer = await api('POST', 'chat-token', wish).catch(() => null);
  if (!answer?.json) return { ok: false, code: 1003, message: 'not_connected' };
  if (answer.status === 200) return { ok: true, token: answer.json.token };
  return { ok: false, code: 1008, message: 'forbidden', data: { detail: answer.json.error.code } };
}

/** At a server that is a program of its own: somebody signs up in a browser, and allows a computer there. */
export async function signUpAsStranger(origin: string, name: string) {
  const profile = { email: `${randomUUID()}@example.org`, name, locale: 'en', password: randomUUID() };
  const portal = await portalOf(origin);
  const { headers, json } = await call(portal, '/web/sign-up', { body: profile });
  const session = { Cookie: headers.get('Set-Cookie')!.split(';')[0]!, 'X-HV-Session': json.key };
  const begun = await beginSignIn(origin);
  await call(portal, `/web/device-codes/${begun.user_code}`, { headers: session, body: { isAllowed: true } });
  const { json: login } = await begun.poll();
  const api = apiFor(origin, login.access_token);
  await joinChat(api, name);
  await fetchToken(api, { enroll: true }); // from then on the account has a chat id
  return {
    id: (await api('GET', 'chat/profile')).json.chat_id as string,
    getToken: (scope: HvChatTokenScope) => fetchToken(api, { enroll: scope === 'chat.enroll' }),
  };
}

export async function signUpForChat(rig: TestServer, name: string) {
  const { accountId, api } = signIn(rig, name);
  await joinChat(api, name);
  const asked: HvChatTokenScope[] = [];
  let resetCode = '';

  return Object.freeze({
    id: rig.server.chat.profiles.ensureChatId(accountId),
    accountId,
    api,
    /** The tokens that its engines have asked for. */
    asked,
    async getToken(scope: HvChatTokenScope): Promise<EngineTokenReply> {
      asked.push(scope);
      return fetchToken(api, scope === 'chat.reset' ? { reset_code: resetCode } : { enroll: scope === 'chat.enroll' });
    },
    /** The server must run without a wait for resets. */
    prepareReset() {
      rig.server.chat.resets.request(accountId);
      resetCode = rig.server.chat.resets.makeCode(accountId);
    },
  });
}
