import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { createServer } from 'node:http';
import { type AddressInfo, connect, createServer as createSocketServer, type Server } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'vitest';
import { findBrowser } from '../../browser/process/find-browser';
import { createRouter } from './router';

const listen = async (server: Server) => {
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  return (server.address() as AddressInfo).port;
};

test("the browser's own traffic belongs to no partition and is turned away", async () => {
  let visits = 0;
  const port = await listen(createServer((_request, response) => response.end(String(++visits))).unref());
  const router = createRouter({
    site: { host: 'made-up.localhost', read: () => null },
    onStranger: async () => {},
    onClosed: () => {},
  });
  await router.start();

  // Stands before the router and tells when the browser has really tried.
  let noteAttempt = () => {};
  const attempted = new Promise<void>((resolve) => {
    noteAttempt = resolve;
  });
  const watch = createSocketServer((client) => {
    client.on('data', (text) => text.includes('/seed') && noteAttempt()).on('error', () => {});
    client.pipe(connect(router.port, '127.0.0.1').on('error', () => {})).pipe(client);
  });
  const profile = mkdtempSync(join(tmpdir(), 'own-traffic-'));
  const browser = spawn(findBrowser({ platform: process.platform, environment: process.env }).file, [
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    ...[
      '--headless=new',
      '--no-first-run',
      `--user-data-dir=${profile}`,
      `--variations-server-url=http://localhost:${port}/seed`,
    ],
    ...[`--proxy-server=http://127.0.0.1:${await listen(watch.unref())}`, '--proxy-bypass-list=<-loopback>'],
    'about:blank',
  ]);
  const ended = new Promise<void>((resolve) => browser.once('exit', () => resolve()));
  try {
    await Promise.race([attempted, ended.then(() => assert.fail('the browser did not stay'))]);
    await new Promise((resolve) => setTimeout(resolve, 300));
    assert.equal(visits, 0);
  } finally {
    browser.kill();
    await ended;
    router.stop();
    await rm(profile, { recursive: true, force: true, maxRetries: 10 }); // the browser's last parts still write
  }
});
