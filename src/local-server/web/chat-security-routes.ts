// What only the portal may do to a chat identity: change its username, and start it over.
import type { Context } from 'hono';
import * as v from 'valibot';
import type { ChatService } from '../chat/chat-service';
import { HOUR_MS } from '../frame/clock';
import type { Routes } from '../frame/front-door';
import { accountSuspended, notFound } from '../frame/refusal';
import { readBody } from '../frame/request-body';
import { text } from '../frame/rules';
import type { ChatSecurity } from './contract';
import type { Sessions } from './sessions';

export type ChatSecurityDeps = {
  sessions: Pick<Sessions, 'accountOf'>;
  chat: Pick<ChatService, 'profiles' | 'resets'>;
};

export function serveChatSecurity(routes: Routes, { sessions, chat: { profiles, resets } }: ChatSecurityDeps) {
  function chatUserOf(call: Context) {
    const { id, status } = sessions.accountOf(call);
    if (status !== 'active') throw accountSuspended();
    if (!profiles.of(id).chatId) throw notFound();
    return id;
  }

  routes.get('/web/chat', (call) => {
    const profile = profiles.of(sessions.accountOf(call).id);
    if (!profile.chatId) return call.json<ChatSecurity>(null);
    return call.json<ChatSecurity>({
      username: profile.username,
      renameAvailableAt: profiles.renameAvailableAt(profile),
      formerUsername: profile.formerUsername,
      reset: resets.read(profile.accountId),
      resetWaitHours: Math.ceil(resets.waitMs / HOUR_MS),
    });
  });

  routes.post('/web/chat/username', async (call) => {
    const { username } = await readBody(call, v.object({ username: text(0, 64) }));
    profiles.setUsername(chatUserOf(call), username, { mayRename: true });
    return call.json({});
  });

  routes.post('/web/chat/reset', (call) => {
    resets.request(chatUserOf(call));
    return call.json({});
  });

  routes.post('/web/chat/reset/cancel', (call) => {
    resets.cancel(chatUserOf(call));
    return call.json({});
  });

  routes.post('/web/chat/reset/code', (call) => call.json({ code: resets.makeCode(chatUserOf(call)) }));
}
