/*
 * Sends large random bodies one after another through a single tunnel to a local site behind a
 * WireGuard peer, and fails if the flow pauses too long. The site counts the bytes and times the
 * gap between parts, while the test compares the count and checks the longest gap after each
 * upload. Both sides run in this process and share `longestPauseMs`, which is how the site's
 * measurement reaches the test.
 */
import assert from 'node:assert/strict';
import { randomBytes } from 'node:crypto';
import { createServer } from 'node:http';
import { onTestFinished, test } from 'vitest';
import { askInside } from '../../../../testing/fixtures/network/through-proxy';
import {
  buildTunnelCommand,
  canHavePeer,
  startWireguardPeer,
} from '../../../../testing/fixtures/network/wireguard-peer';
import { nullLogger } from '../../../base/logging/logger';
import { startSidecar } from './sidecar';

/**
 * With 32 MiB each this makes 640 MiB through the same tunnel, so trouble that builds up over time
 * has a chance to show.
 */
const UPLOADS = 20;
const BODY = randomBytes(32 << 20);
const STALL_MS = 10_000;

test.skipIf(!canHavePeer())('large uploads through the tunnel never stall', async () => {
  let longestPauseMs = 0;
  const site = createServer(async (request, response) => {
    // The clock starts with the request, so the wait for the first part counts as a pause too.
    let [bytes, lastAt] = [0, performance.now()];
    for await (const part of request) {
      bytes += part.length;
      // It is not reset between uploads. As it is checked after each one, the first upload that
      // fails the check is the one with the pause.
      longestPauseMs = Math.max(longestPauseMs, performance.now() - lastAt);
      lastAt = performance.now();
    }
    // The count goes back as text: a whole body gives 33554432, the length that the test expects.
    response.end(String(bytes));
  });
  const peer = await startWireguardPeer();
  onTestFinished(peer.stop);
  await peer.serve(site, 80);
  const tunnel = await startSidecar({ cmd: buildTunnelCommand(), config: peer.config, log: nullLogger });
  onTestFinished(tunnel.stop);

  const startedAt = performance.now();
  for (let upload = 0; upload < UPLOADS; upload++) {
    assert.equal((await askInside(tunnel, 'files.example:80', '/', BODY)).text, String(BODY.length));
    assert.ok(longestPauseMs < STALL_MS, `upload ${upload} stood still for ${longestPauseMs} ms`);
  }
  // Printed for comparing runs; only the pause has a limit.
  console.log({ meanMs: (performance.now() - startedAt) / UPLOADS, longestPauseMs });
});
