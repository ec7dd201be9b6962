// Tells the users of this computer apart, so that none uses up what the others may try.
import type { Socket } from 'node:net';
import { userBehind } from '../../host/loopback-user';
import type { Call } from './request-body';

const users = new WeakMap<Socket, Promise<string>>();

/** The same text for each request of one user. */
export function userOf({ env }: Call): Promise<string> {
  const { socket } = env.incoming;
  const known = users.get(socket) ?? userBehind(socket).then(String);
  users.set(socket, known);
  return known;
}
