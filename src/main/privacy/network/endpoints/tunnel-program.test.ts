// The real tunnel program against a real WireGuard peer.
import assert from 'node:assert/strict';
import { createHash, randomBytes } from 'node:crypto';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { afterAll, afterEach, beforeAll, describe, expect, onTestFinished, test } from 'vitest';
import { askInside, askThrough } from '../../../../testing/fixtures/network/through-proxy';
import {
  buildTunnelCommand,
  canHavePeer,
  startWireguardPeer,
  type WireguardPeer,
} from '../../../../testing/fixtures/network/wireguard-peer';
import { nullLogger } from '../../../base/logging/logger';
import { type SidecarHandle, startSidecar } from './sidecar';
import type { TunnelCommand } from './tunnel-command';

/**
 * 8 << 20 is 8,388,608 bytes. Being random, a block that is lost, repeated or out of order changes
 * the comparison.
 */
const LARGE = randomBytes(8 << 20);
/**
 * Options for `unshare`: a mount namespace of its own, so that a mount made there stays out of the
 * rest of the system. Root may mount as it is; another user has to be mapped to root inside the
 * namespace first.
 */
const OWN_FILES = ['--mount', ...(process.getuid?.() === 0 ? [] : ['--map-root-user'])];
/**
 * One object for two uses: the time limit of the tests with a peer, and that of `expect.poll`
 * inside them.
 */
const PATIENCE = { timeout: 60_000 };
const digest = (bytes: Uint8Array) => createHash('sha256').update(bytes).digest('hex');

/**
 * The answers show what a site gets to see: the digest of a posted body, the sorted names of the
 * headers, or the caller's address. The prefix cut from the address is how a dual-stack socket
 * writes an IPv4 caller; without the cut it would not equal the peer's `v4`.
 */
const site = createServer(async (request, response) => {
  const { url, method, socket, headers } = request;
  if (method === 'POST') response.end(digest(await buffer(request)));
  else if (url === '/large') response.end(LARGE);
  else if (url === '/headers') response.end(Object.keys(headers).sort().join());
  else response.end(socket.remoteAddress?.replace('::ffff:', ''));
});
const running: SidecarHandle[] = [];
let cmd: TunnelCommand;

/**
 * A tunnel joins `running` only once it has started, so a refused start leaves nothing to stop.
 * The default for `command` is read at the time of the call, when `beforeAll` has already set
 * `cmd`.
 */
async function start(config: string, command = cmd) {
  running.push(await startSidecar({ cmd: command, config, log: nullLogger }));
  return running.at(-1)!;
}

beforeAll(() => {
  cmd = buildTunnelCommand();
}, 600_000);
// `splice(0)` empties the list while handing over its tunnels, so the next test does not stop them
// again.
afterEach(() => Promise.all(running.splice(0).map((tunnel) => tunnel.stop())));

test('refuses a configuration that it cannot use', async () => {
  // The key is too short and there is no peer. The start itself must reject, with the kind that
  // `sidecarFailure` maps to `net.tunnelConfig`.
  await assert.rejects(start('[Interface]\nPrivateKey = short\nAddress = 10.0.0.2\n'), { kind: 'config' });
});

describe.skipIf(!canHavePeer())('with a peer', PATIENCE, () => {
  // Shared by the tests below, so its list of asked names carries over from one to the next, and a
  // test that silences it must wake it again.
  let peer: WireguardPeer;
  beforeAll(async () => {
    peer = await startWireguardPeer();
    await peer.serve(site, 80);
  });
  // `peer` is still undefined when its start failed, and the `?.` keeps that first error from
  // being joined by another.
  afterAll(() => peer?.stop());

  test('sites see only the address of the tunnel, and names are looked up through it', async () => {
    const tunnel = await start(peer.config);
    // The site answers with the address it sees. If that is the client's address inside the
    // tunnel, the request did not leave by the ordinary network.
    assert.equal((await askInside(tunnel, 'chat.example:80')).text, peer.client.v4);
    assert.equal((await askThrough(tunnel, 'http://chat.example/')).text, peer.client.v4);
    assert.equal((await askInside(tunnel, 'v6.example:80')).text, peer.client.v6);
    assert.equal((await askInside(tunnel, `[${peer.site.v6}]:80`)).text, peer.client.v6);
    // `host` alone: the proxy adds no header that would give it or the caller away, and its login
    // does not reach the site.
    assert.equal((await askThrough(tunnel, 'http://chat.example/headers')).text, 'host');
    // An entry holds both the name and the server that was asked, so this also proves which way
    // the question went.
    assert.ok(peer.askedNames.includes('chat.example at 203.0.113.53'));

    // The status may lag behind the traffic, so it is polled, not read once.
    await expect.poll(() => tunnel.status().handshakeAt, PATIENCE).not.toBeNull();
    assert.ok(tunnel.status().rx > 0 && tunnel.status().tx > 0);
    // On Linux these two files show a process's command line and the environment it started with.
    // Neither may hold a key or the password, so these have to reach the program some other way.
    const visible = ['cmdline', 'environ'].map((name) => readFileSync(`/proc/${tunnel.pid}/${name}`, 'utf8')).join();
    for (const secret of [...peer.secrets, tunnel.password]) assert.ok(!visible.includes(secret));
  });

  test('lets nobody in without its login, and never connects directly', async () => {
    const tunnel = await start(peer.config);
    // A copy with everything right but the password. Both ways in must answer 407, which asks for
    // a proxy login.
    const stranger = { ...tunnel, password: 'guess' };
    assert.equal((await askInside(stranger, 'chat.example:80')).status, 407);
    assert.equal((await askThrough(stranger, 'http://chat.example/')).status, 407);
    // The first two targets are the tunnel's own listening port. A proxy that connected directly
    // would reach it there and succeed, so a 502 shows that it does not. The third name ends in
    // `.invalid`, which is reserved and does not resolve.
    for (const target of [`127.0.0.1:${tunnel.port}`, `localhost:${tunnel.port}`, 'gone.invalid:80']) {
      assert.equal((await askInside(tunnel, target)).status, 502, target);
    }
    // On this way a failed connection shows as a reset, not as a status.
    await assert.rejects(askThrough(tunnel, 'http://gone.invalid/'), { code: 'ECONNRESET' });
    // A target that cannot be reached is no fault of the tunnel, so it must not be noted as one.
    assert.equal(tunnel.status().lastError, null);
  });

  test('without a name server of its own it asks a public one through the tunnel', async () => {
    // The pattern ends with the line, so the rest of the configuration stays. The new line names a
    // loopback server, which is of no use inside the tunnel, and a search domain. The short name
    // `intranet` must therefore be asked as `intranet.corp.example`, at a public server.
    const tunnel = await start(peer.config.replace(/DNS = .*/, 'DNS = 127.0.0.1, corp.example'));
    assert.equal((await askInside(tunnel, 'intranet:80')).text, peer.client.v4);
    await expect.poll(() => peer.askedNames, PATIENCE).toContain('intranet.corp.example at 1.1.1.1');
  });

  test('carries large bodies whole, both ways', async () => {
    const tunnel = await start(peer.config);
    assert.ok((await askInside(tunnel, 'chat.example:80', '/large')).bytes.equals(LARGE));
    // The site gives a digest only for a POST, so a match proves both the method and that all 8
    // MiB arrived in order.
    assert.equal((await askInside(tunnel, 'chat.example:80', '/', LARGE)).text, digest(LARGE));
  });

  test('tells of a silent peer, fails the connection, and works once the peer is back', async () => {
    // Silenced before the start, so that no earlier handshake can carry the request. The start
    // still succeeds: it does not wait for the peer.
    await peer.setSilent(true);
    const tunnel = await start(peer.config);
    assert.equal((await askInside(tunnel, 'chat.example:80')).status, 502);
    // The 502 may come before the handshake is given up, so the reason is awaited. The same tunnel
    // must then recover without a restart.
    await expect.poll(() => tunnel.status().lastError, PATIENCE).toBe('handshake');
    await peer.setSilent(false);
    await expect.poll(() => tunnel.status().handshakeAt, PATIENCE).not.toBeNull();
    assert.equal((await askInside(tunnel, 'chat.example:80')).text, peer.client.v4);
  });

  test('finds a peer that has moved', async () => {
    const folder = mkdtempSync(join(tmpdir(), 'hv-tunnel-'));
    onTestFinished(() => rmSync(folder, { recursive: true }));
    const hosts = join(folder, 'hosts');
    // No peer answers at this address, so the first handshake cannot succeed.
    writeFileSync(hosts, '127.0.0.99 vpn.example\n');
    // For `sh -c` the first word after the script is `$0`, here the hosts file, and the rest are
    // `$@`: the program and whatever words `startSidecar` adds. `exec` puts the program in the
    // shell's place under the same process id, so stopping the tunnel reaches it directly.
    const words = ['sh', '-c', 'mount --bind "$0" /etc/hosts && exec "$@"', hosts, cmd.command];
    const config = peer.config.replace('Endpoint = 127.0.0.1', 'Endpoint = vpn.example');
    const tunnel = await start(config, { command: 'unshare', args: [...OWN_FILES, ...words] });
    // Written in place, which the bind mount shows at once. Replacing the file by a rename would
    // leave the mount on the old one.
    writeFileSync(hosts, '127.0.0.1 vpn.example\n');
    assert.equal((await askInside(tunnel, 'chat.example:80')).status, 502);
    // The tunnel started with the old address, so a handshake can come about only if the program
    // looks the name up again by itself.
    await expect.poll(() => tunnel.status().handshakeAt, PATIENCE).not.toBeNull();
    assert.equal((await askInside(tunnel, 'chat.example:80')).text, peer.client.v4);
  });
});
