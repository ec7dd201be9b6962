import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { Session } from '../../../../host/api';
import type { ProxyAuth } from './local-proxy';
import { decideProxyLogin, type ProxyLoginRequest } from './proxy-login';

const [OWN, LOCAL, OTHER] = ['own', 'local', 'other'].map((password) => ({ username: 'sari', password })) as [
  ProxyAuth,
  ProxyAuth,
  ProxyAuth,
];
const ASKED: ProxyLoginRequest = {
  session: {} as Session,
  isProxy: true,
  host: '[FD00::1]',
  port: 80,
  firstAttempt: true,
};

test.each<[string, Partial<ProxyLoginRequest>, Array<ProxyAuth | null>, ProxyAuth | null]>([
  ["the session's own proxy", {}, [], OWN],
  ['a site', { isProxy: false }, [], null],
  ['a proxy that has refused it', { firstAttempt: false }, [], null],
  ['another host', { host: 'proxy.example' }, [OWN], null],
  ['another port', { port: 81 }, [OWN], null],
  ['a local endpoint, without a session', { session: null, host: '127.0.0.1' }, [], LOCAL],
  ['a proxy whose users agree', { session: null }, [OWN, { ...OWN }], OWN],
  ['a proxy whose users differ', { session: null }, [OWN, OTHER], null],
  ['a proxy with a user without a login', { session: null }, [OWN, null], null],
])('the login for %s', (_, change, candidates, answer) => {
  const decision = decideProxyLogin(
    { ...ASKED, ...change },
    {
      appliedFor: () => ({ host: 'fd00::1', port: 80, auth: OWN }),
      localByPort: () => LOCAL,
      upstreamCandidates: () => candidates,
    },
  );
  assert.deepEqual(decision, { answer, rejected: change.firstAttempt === false });
});
