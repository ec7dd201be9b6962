// The short tokens with which an engine shows the relay whose it is.
import { randomBytes, randomUUID } from 'node:crypto';
import { SignJWT } from 'jose/jwt/sign';
import { jwtVerify } from 'jose/jwt/verify';
import type { HvChatTokenScope } from '../../shared/chat/chat-records';
import { CHAT_TOKEN_AUDIENCE } from '../../shared/chat/engine-protocol';
import { type Clock, isoTime, MINUTE_MS } from '../frame/clock';
import { Refusal } from '../frame/refusal';

export type ChatTokens = ReturnType<typeof createChatTokens>;

const LIFE_MS = 15 * MINUTE_MS;

export function createChatTokens(clock: Pick<Clock, 'now'>) {
  // In memory only, so that the database lets nobody in. After a restart each engine asks for a new token.
  const key = randomBytes(32);

  return Object.freeze({
    async issue(chatId: string, scope: HvChatTokenScope, id: string = randomUUID()) {
      const expiresAt = clock.now() + LIFE_MS;
      const token = await new SignJWT({ scope })
        .setProtectedHeader({ alg: 'HS256' })
        .setSubject(chatId)
        .setAudience(CHAT_TOKEN_AUDIENCE)
        .setJti(id)
        .setExpirationTime(new Date(expiresAt))
        .sign(key);
      return { token, expires_at: isoTime(expiresAt) };
    },
    async check(token: string, scope: HvChatTokenScope) {
      const rules = { algorithms: ['HS256'], audience: CHAT_TOKEN_AUDIENCE, currentDate: new Date(clock.now()) };
      const checked = await jwtVerify(token, key, rules).catch(() => null);
      if (!checked) throw new Refusal(401, 'token_invalid', 'This token is not valid.');
      if (checked.payload.scope !== scope) throw new Refusal(403, 'token_scope', 'This token is for something else.');
      return { chatId: checked.payload.sub!, id: checked.payload.jti! };
    },
  });
}
