import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import { type AddressInfo, connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { firstLine } from '../testing/desk/private-desktop';
import { canBeSecondUser, startAsSecondUser } from '../testing/fixtures/second-user';
import { createKnownServers } from './known-servers';

const LOOPBACK = '127.0.0.1';
const succeeds = (work: Promise<unknown>) =>
  work.then(
    () => true,
    () => false,
  );

function makeNoteFile() {
  const folder = mkdtempSync(join(tmpdir(), 'hv-servers-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  return join(folder, 'known-servers.json');
}

function setup(isOwn = false) {
  const noteFile = makeNoteFile();
  let port = 0;

  /** Reaches the port as a new start of the application does. */
  async function isWelcome() {
    const reports: unknown[] = [];
    const deps = { noteFile, report: (error: unknown) => reports.push(error) };
    const servers = createKnownServers(deps);
    const address = `http://${LOOPBACK}:${port}`;
    servers.keep(address, { isOwn });
    const socket = connect(port, LOOPBACK);
    await once(socket, 'connect');
    const verdict = await succeeds(servers.check(socket));
    socket.destroy();
    expect(reports).toHaveLength(verdict ? 0 : 1);
    expect(await succeeds(servers.followAddress(`${address}/portal`))).toBe(verdict);
    return verdict;
  }

  return {
    async whileOurs() {
      const server = createServer((_, response) => response.end()).listen(port, LOOPBACK);
      await once(server, 'listening');
      port = (server.address() as AddressInfo).port;
      const verdict = await isWelcome();
      await new Promise((closed) => server.close(closed));
      return verdict;
    },
    async whileTheirs() {
      const program = startAsSecondUser(`import { createServer } from 'node:http';
        const server = createServer((_, response) => response.end()).listen(${port}, '${LOOPBACK}', () => console.log(server.address().port));`);
      port = Number(await firstLine(program));
      const verdict = await isWelcome();
      program.kill();
      await once(program, 'exit');
      return verdict;
    },
  };
}

test.skipIf(!canBeSecondUser)(
  'a port where our server was belongs to no other user, also after a restart',
  async () => {
    const { whileOurs, whileTheirs } = setup();
    expect([await whileOurs(), await whileTheirs(), await whileOurs()]).toEqual([true, false, true]);
  },
);

test.skipIf(!canBeSecondUser)("another user's server is kept to until there is one of our own", async () => {
  const { whileOurs, whileTheirs } = setup();
  expect([await whileTheirs(), await whileTheirs(), await whileOurs(), await whileTheirs()]).toEqual([
    ...[true, true, true],
    false,
  ]);
});

test.skipIf(!canBeSecondUser)(
  "the application's own server is nobody else's, also where nobody was before",
  async () => {
    const { whileOurs, whileTheirs } = setup(true);
    expect([await whileTheirs(), await whileTheirs(), await whileOurs()]).toEqual([false, false, true]);
  },
);

test('a browser is sent straight to where the server has its pages, and to no stranger', async () => {
  const server = createServer(({ url }, response) => response.writeHead(302, { Location: next + url }).end());
  await once(server.listen(0, LOOPBACK), 'listening');
  onTestFinished(() => void server.close());
  const { port } = server.address() as AddressInfo;
  const servers = createKnownServers({ noteFile: makeNoteFile(), report() {} });
  servers.keep(`http://${LOOPBACK}:${port}`);
  let next = `http://127.8.9.10:${port}`;
  const follow = (address: string) => servers.followAddress(address);
  expect(await follow(`http://${LOOPBACK}:${port}/ai?a=b#c`)).toBe(`${next}/ai?a=b#c`);
  next = 'http://elsewhere.example';
  expect(await follow(`http://${LOOPBACK}:${port}/ai`)).toBe(`http://${LOOPBACK}:${port}/ai`);
  expect(await follow('mailto:budi@example.org')).toBe('mailto:budi@example.org');
});
