// Leads the person's browser to an address that holds a secret. Every user of the computer may read the words that a
// program is started with, so there stands only this door, which opens to the person's own programs alone. A file would
// do as well, but browsers from Snap read no hidden folder.
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { userBehind } from '../loopback-user';

/** A browser that has to start first takes a while. */
const OPEN_MS = 60_000;

/** Answers the door's own address. `follow` answers where it leads to, and throws while it must not lead on. */
export async function openPrivateDoor(address: string, follow: (address: string) => Promise<string>): Promise<string> {
  const path = `/${randomUUID()}`;
  const server = createServer(async ({ url, socket }, response) => {
    const isOwn = url === path && (await userBehind(socket)) === process.getuid?.();
    const target = isOwn ? await follow(address).catch(() => null) : null;
    if (target !== null) response.setHeader('Location', target);
    response.writeHead(target === null ? 403 : 302, { 'Cache-Control': 'no-store', Connection: 'close' }).end();
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  server.unref();
  setTimeout(() => server.close(), OPEN_MS).unref();
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}${path}`;
}
