// The configuration over HTTP: the public document, and the topics' versions, which a desktop may wait for.
import type { Context } from 'hono';
import { type Clock, isoTime, SECOND_MS } from '../frame/clock';
import type { Routes } from '../frame/front-door';
import { Refusal } from '../frame/refusal';
import { digestOf } from '../frame/secrets';
import { waitFor } from '../frame/wait-for';
import type { Configuration } from './configuration';
import type { Logins } from './logins';

export type ConfigurationRoutesDeps = {
  clock: Clock;
  configuration: Configuration;
  logins: Pick<Logins, 'authenticate'>;
};

const MAX_WAIT_S = 25;
const MAX_WAITERS_PER_LOGIN = 4;

const tagOf = (content: unknown) => `"${digestOf(JSON.stringify(content)).slice(0, 22)}"`;

function answerUnlessKnown(call: Context, content: object, time: Record<string, string>) {
  call.header('ETag', tagOf(content));
  return call.req.header('If-None-Match') === tagOf(content)
    ? call.body(null, 304)
    : call.json({ ...content, ...time });
}

export function serveConfiguration(routes: Routes, { clock, configuration, logins }: ConfigurationRoutesDeps) {
  const waiters: string[] = [];

  routes.get('/v1/public/config', (call) => {
    const content = { schema: 1, versions: configuration.globalVersions(), ...configuration.read() };
    return answerUnlessKnown(call, content, { generated_at: isoTime(clock.now()) });
  });

  routes.get('/v1/desktop/config/versions', async (call) => {
    const { login } = logins.authenticate(call.req.header('Authorization'));
    const versions = () => configuration.versionsFor(login.installId);
    const waitS = Math.min(Number(call.req.query('wait')) || 0, MAX_WAIT_S);
    if (waitS > 0 && waiters.filter((id) => id === login.id).length >= MAX_WAITERS_PER_LOGIN) {
      throw new Refusal(429, 'too_many_waiters', 'Too many requests are waiting.', { retryAfterS: MAX_WAIT_S });
    }
    waiters.push(login.id);
    await waitFor(clock, {
      isDone: () => tagOf(versions()) !== call.req.header('If-None-Match'),
      onNews: configuration.onChange,
      limitMs: waitS * SECOND_MS,
      signal: call.req.raw.signal,
    });
    waiters.splice(waiters.indexOf(login.id), 1);
    if (call.req.raw.signal.aborted) return call.body(null, 304);
    return answerUnlessKnown(call, versions(), { server_time: isoTime(clock.now()) });
  });
}
