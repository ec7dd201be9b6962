/*
 * Opens connections through two lanes to one real server on this computer, then emits a change of
 * the system's proxy settings. The lane that follows those settings loses its connections, while
 * the one with a fixed route keeps its own.
 */
import assert from 'node:assert/strict';
import { once } from 'node:events';
import { type AddressInfo, createServer } from 'node:net';
import { onTestFinished, test } from 'vitest';
import { createEventSource } from '../events';
import { createLane } from './lane';
import { DIRECT, targetOf } from './proxy/proxy-rules';

test('connections by the computer’s own settings end with them, and one that is being made does not come about', async () => {
  const server = createServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  onTestFinished(() => void server.close());
  const target = targetOf(`http://127.0.0.1:${(server.address() as AddressInfo).port}/`);
  const changed = createEventSource(assert.ifError);
  const systemProxy = { decide: async () => DIRECT, noteDown() {}, onChanged: changed.listen };
  const [byProfile, bySystem] = [0, 1].map(() => createLane({ systemProxy, askProxyLogin: async () => null }));
  // The bypass rule matches the server's address, so this lane connects directly and the proxy is
  // never contacted.
  byProfile!.setRoute({ mode: 'fixed_servers', proxyRules: 'http://office:3128', proxyBypassRules: '127.0.0.1' });

  const [kept, left] = await Promise.all([byProfile!.open(target), bySystem!.open(target)]);
  // Not awaited: `open` notes the current route before its first pause, so the change below falls
  // between that and the finished connection.
  const late = bySystem!.open(target);
  changed.emit();
  await assert.rejects(late, /ERR_NETWORK_CHANGED/);
  assert.deepEqual([kept.destroyed, left.destroyed], [false, true]);
  await bySystem!.open(target);
  byProfile!.closeConnections();
  bySystem!.closeConnections();
});
