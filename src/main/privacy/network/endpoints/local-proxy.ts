// Where the tunnel program listens: a port on this computer, behind a login made for each start.
import { randomBytes } from 'node:crypto';

export const LOCAL_HOST = '127.0.0.1';

export type ProxyAuth = { readonly username: string; readonly password: string };
export type LocalProxy = { readonly host: typeof LOCAL_HOST; readonly port: number } & ProxyAuth;

export const makeLocalLogin = (): ProxyAuth => ({
  username: `hv-${randomBytes(6).toString('hex')}`,
  password: randomBytes(24).toString('base64url'),
});

/** What follows "Basic" in a header. */
export const basicToken = ({ username, password }: ProxyAuth) =>
  Buffer.from(`${username}:${password}`).toString('base64');
