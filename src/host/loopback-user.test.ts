import { once } from 'node:events';
import { type AddressInfo, connect, createServer, type Socket } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { userBehind } from './loopback-user';

test.skipIf(process.platform !== 'linux').each([
  ['the client', '127.0.0.1', '::ffff:127.0.0.1'],
  ['the server', '::', '127.0.0.1'],
])('the other end of a connection is known, also when %s goes through IPv6', async (_, host, target) => {
  const server = createServer().listen(0, host);
  await once(server, 'listening');
  const accepted = once(server, 'connection');
  const client = connect((server.address() as AddressInfo).port, target);
  onTestFinished(() => {
    client.destroy();
    server.close();
  });
  const [[atServer]] = (await Promise.all([accepted, once(client, 'connect')])) as [[Socket], unknown];
  expect(await userBehind(host === '::' ? client : atServer)).toBe(process.getuid?.());
});
