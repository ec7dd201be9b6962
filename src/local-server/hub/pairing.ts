// How a desktop becomes a device: it trades a ten-character code, which works once, for its token.

import { createHmac, randomUUID } from 'node:crypto';
import * as v from 'valibot';
import { TOKEN_PREFIXES } from '../../shared/base/token-prefixes';
import { CODE_ALPHABET, CODE_LEN } from '../../shared/online/hub-contract';
import type { Accounts } from '../account/accounts';
import type { Logins } from '../account/logins';
import { createAttemptLimit } from '../frame/attempt-limit';
import { userOf } from '../frame/caller';
import { isoTime, MINUTE_MS } from '../frame/clock';
import type { Frame } from '../frame/frame';
import type { Routes } from '../frame/front-door';
import { accountSuspended, Refusal } from '../frame/refusal';
import { readBody } from '../frame/request-body';
import { text } from '../frame/rules';
import { digestOf, newCode, newSecret } from '../frame/secrets';
import type { Devices } from './devices';

/**
 * Issues pairing codes and trades them for device tokens. `makeCode` stores a code's digest with a
 * fresh salt and the account it is for; `claim` finds that row again, derives the token from salt
 * and nonce, and adds the device on the first use. Until the code expires, the same code and nonce
 * give the same token again, while another nonce gives a token that belongs to no device and so
 * ends in null.
 */
export type PairingDeps = {
  accounts: Pick<Accounts, 'get'>;
  logins: Pick<Logins, 'get' | 'authenticate'>;
  devices: Pick<Devices, 'add' | 'withToken'>;
};
type CodeRow = { accountId: string; loginId: string | null; name: string; salt: string; isUsed: number };

const LIFE_MS = 10 * MINUTE_MS;
const NONCE = /^[\w-]{43}$/;

export function createPairing({ database, clock }: Frame, { accounts, logins, devices }: PairingDeps) {
  database.migrate('pairing_codes', [
    `CREATE TABLE pairing_codes (
      digest TEXT PRIMARY KEY, accountId TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE, loginId TEXT,
      name TEXT NOT NULL, salt TEXT NOT NULL, isUsed INTEGER NOT NULL DEFAULT 0, expiresAt INTEGER NOT NULL)`,
  ]);
  const guesses = createAttemptLimit(clock, { max: 10, spanMs: MINUTE_MS });

  /** With a login, the device belongs to it and ends with it. */
  function makeCode(accountId: string, { name = 'Desktop', loginId = null as string | null } = {}) {
    const [code, expiresAt] = [newCode(CODE_ALPHABET, CODE_LEN / 2), clock.now() + LIFE_MS];
    // The same boundary as in `claim`: a code made at 12:00 works until just before 12:10. Used
    // rows stay until then too, because a repeated claim needs their salt.
    database.run('DELETE FROM pairing_codes WHERE expiresAt <= ?', clock.now());
    database.insert('pairing_codes', {
      digest: digestOf(code),
      accountId,
      loginId,
      name,
      salt: newSecret(),
      expiresAt,
    });
    return { code, expires_at: isoTime(expiresAt) };
  }

  function claim(code: string, nonce: string) {
    const digest = digestOf(code);
    const row = database.get<CodeRow>(
      'SELECT * FROM pairing_codes WHERE digest = ? AND expiresAt > ?',
      digest,
      clock.now(),
    );
    // A code made by a login is void once that login is gone, even if its time is not up.
    if (!row || (row.loginId && !logins.get(row.loginId))) return null;
    const { accountId, loginId, name, salt } = row;

    // The token follows from the nonce, so a desktop whose answer got lost can have it again though it is kept nowhere.
    const token = TOKEN_PREFIXES.hubDevice + createHmac('sha256', salt).update(nonce).digest('base64url');
    if (!row.isUsed) {
      // Both or neither: a code marked as used without its device would leave the desktop with a
      // token that nothing knows, and a repeat would not add the device either.
      database.atomically(() => {
        database.run('UPDATE pairing_codes SET isUsed = 1 WHERE digest = ?', digest);
        devices.add({ id: randomUUID(), accountId, loginId, name, pairedAt: clock.now() }, token);
      });
    }
    // Also the test for a repeat. With `isUsed` set nothing was added above, so only the nonce of
    // the first claim leads to a device here.
    const device = devices.withToken(token);
    if (!device) return null;
    return {
      device_id: device.id,
      token,
      name: device.name,
      user_ref: accounts.get(accountId)?.email,
      ...(loginId && { account_id: accountId, desktop_client_id: loginId }),
    };
  }

  return Object.freeze({
    makeCode,
    serve(routes: Routes) {
      routes.post('/v1/desktop/hub-pairing', (call) => {
        const { login, account } = logins.authenticate(call.req.header('Authorization'));
        if (account.status !== 'active') throw accountSuspended();
        return call.json(makeCode(account.id, { name: login.name, loginId: login.id }), 201);
      });

      routes.post('/v1/device/pair', async (call) => {
        const { code } = await readBody(call, v.object({ code: text(1, 64) }));
        const nonce = call.req.header('X-HV-Pair-Nonce') ?? '';
        // Counted before the code is looked up, so a wrong guess counts as well. `wasRight` is
        // reached only after a successful claim.
        const wasRight = guesses.count(await userOf(call));
        // Without a well-formed nonce a random one takes its place. The code still pairs, but a
        // lost answer cannot be fetched again, since the desktop does not know that nonce.
        const paired = claim(code, NONCE.test(nonce) ? nonce : newSecret());
        if (!paired) throw new Refusal(400, 'invalid_code', 'This code is wrong, used or expired.');
        wasRight();
        return call.json(paired, 201);
      });
    },
  });
}
