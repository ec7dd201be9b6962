// Who is signed in to the portal. A browser sends a cookie to every port of this machine, also to another user's
// program; so a session takes two halves: the cookie, and a key that only our own origin's pages can read. Whoever takes
// this port once the server has ended gets both from an open page; so they work for the user that they were made for.
import type { Context } from 'hono';
import { deleteCookie, getCookie, setCookie } from 'hono/cookie';
import { createEvent } from '../../shared/base/event';
import type { Accounts } from '../account/accounts';
import { knownUserOf } from '../frame/caller';
import { DAY_MS, SECOND_MS } from '../frame/clock';
import type { Frame } from '../frame/frame';
import { Refusal } from '../frame/refusal';
import { digestOf, newSecret } from '../frame/secrets';

export type Sessions = ReturnType<typeof createSessions>;

const LIFE_MS = 30 * DAY_MS;

export function createSessions({ database, clock, onError }: Frame, accounts: Pick<Accounts, 'get'>, port: number) {
  database.migrate('web_sessions', [
    `CREATE TABLE web_sessions (
      digest TEXT PRIMARY KEY, accountId TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
      expiresAt INTEGER NOT NULL)`,
    'ALTER TABLE web_sessions ADD COLUMN user TEXT',
  ]);
  const cookieName = `hv_session_${port}`;
  const digestIn = (call: Context) => digestOf(`${getCookie(call, cookieName)} ${call.req.header('X-HV-Session')}`);

  const ended = createEvent<void>(onError);

  function find(call: Context) {
    const sql = `SELECT accountId FROM web_sessions
      WHERE digest = ? AND expiresAt > ? AND (user IS NULL OR user = ?)`;
    const session = database.get<{ accountId: string }>(sql, digestIn(call), clock.now(), knownUserOf(call));
    return accounts.get(session?.accountId ?? '');
  }

  return Object.freeze({
    find,
    /** Tells one browser from another. */
    idOf: digestIn,
    onEnded: ended.on,
    /** Throws when nobody is signed in. To be asked after the body has come: they may have been signed out meanwhile. */
    accountOf(call: Context) {
      const account = find(call);
      if (!account) throw new Refusal(401, 'not_signed_in', 'Sign in first.');
      return account;
    },
    /** Sets the cookie, and answers the key. */
    begin(call: Context, accountId: string) {
      const [cookie, key] = [newSecret(), newSecret()];
      database.run('DELETE FROM web_sessions WHERE expiresAt <= ? OR digest = ?', clock.now(), digestIn(call));
      database.insert('web_sessions', {
        digest: digestOf(`${cookie} ${key}`),
        accountId,
        user: knownUserOf(call),
        expiresAt: clock.now() + LIFE_MS,
      });
      setCookie(call, cookieName, cookie, {
        httpOnly: true,
        sameSite: 'Strict',
        path: '/web',
        maxAge: LIFE_MS / SECOND_MS,
      });
      return key;
    },
    end(call: Context) {
      database.run('DELETE FROM web_sessions WHERE digest = ?', digestIn(call));
      deleteCookie(call, cookieName, { path: '/web' });
      ended.emit();
    },
    endOthers(call: Context, accountId: string) {
      database.run('DELETE FROM web_sessions WHERE accountId = ? AND digest != ?', accountId, digestIn(call));
      ended.emit();
    },
  });
}
