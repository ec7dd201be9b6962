// An account that is signed in at the test server, and fetches chat tokens over HTTP as the core does.
import { randomUUID } from 'node:crypto';
import type { HvChatTokenScope } from '../../shared/chat/chat-records';
import type { EngineTokenReply } from '../../shared/chat/chat-result';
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

  async function api(method: string, path: string, body?: object) {
    const headers = { Authorization: `Bearer ${access_token}` };
    const response = await fetch(`${rig.origin}/v1/desktop/${path}`, {
      method,
      headers,
      body: body && JSON.stringify(body),
    });
    return { status: response.status, json: await response.json().catch(() => null) };
  }
  return { accountId, api };
}

export async function signUpForChat(rig: TestServer, name: string) {
  const { accountId, api } = signIn(rig, name);
  await api('POST', 'chat/beta/join');
  await api('PATCH', 'chat/profile', { display_name: name });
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
      const wish = scope === 'chat.reset' ? { reset_code: resetCode } : { enroll: scope === 'chat.enroll' };
      const answer = await api('POST', 'chat-token', wish).catch(() => null);
      if (!answer?.json) return { ok: false, code: 1003, message: 'not_connected' };
      if (answer.status === 200) return { ok: true, token: answer.json.token };
      return { ok: false, code: 1008, message: 'forbidden', data: { detail: answer.json.error.code } };
    },
    /** The server must run without a wait for resets. */
    prepareReset() {
      rig.server.chat.resets.request(accountId);
      resetCode = rig.server.chat.resets.makeCode(accountId);
    },
  });
}
