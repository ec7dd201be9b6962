// An address on this computer that only this run of the server has. Whoever held the server's port before it came may
// have left a page or a worker in people's browsers. They belong to the address where they came from, and to a browser
// this one is another site.
import { randomInt } from 'node:crypto';
import { once } from 'node:events';
import type { Server } from 'node:net';

const TRIES = 3;

/** The numbers between leave out what systems use themselves, such as 127.0.1.1. */
const drawAddress = () => ['127', randomInt(1, 255), randomInt(1, 255), randomInt(1, 255)].join('.');

export async function listenAtOwnAddress(server: Server, port: number, triesLeft = TRIES): Promise<string> {
  const address = drawAddress();
  try {
    await once(server.listen(port, address), 'listening');
    return address;
  } catch (error) {
    if (triesLeft === 1) throw error;
    return listenAtOwnAddress(server, port, triesLeft - 1);
  }
}
