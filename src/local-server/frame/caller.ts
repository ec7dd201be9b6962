// Tells the users of this computer apart, so that none uses up what the others may try, or what they hold.
import type { Socket } from 'node:net';
import { userBehind } from '../../host/loopback-user';
import type { Call } from './request-body';

const users = new WeakMap<Socket, string>();

/** The same text for each request of one user. */
export async function userOf({ env }: Call): Promise<string> {
  const { socket } = env.incoming;
  const user = users.get(socket) ?? String(await userBehind(socket));
  users.set(socket, user);
  return user;
}

/** As `userOf` names the person who runs this server. Only Linux tells whose a connection is. */
export const ownUser = process.platform === 'linux' ? String(process.getuid?.()) : 'null';

/** The same at once, where `userOf` was asked before. */
export const knownUserOf = ({ env }: Call) => users.get(env.incoming.socket) ?? '';
