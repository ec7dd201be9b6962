// A desktop's sign-in while it waits: the desktop shows a code and polls, a person allows or denies it on the portal.
import { MINUTE_MS, SECOND_MS } from '../frame/clock';
import type { Frame } from '../frame/frame';
import { Refusal } from '../frame/refusal';
import { digestOf, newCode, newSecret } from '../frame/secrets';
import type { Computer, Logins } from './logins';

export type DeviceCode = Computer & {
  /** For a further chat account: the login that it comes under. */
  parentId: string | null;
  userCode: string;
  state: 'pending' | 'approved' | 'denied' | 'used';
  accountId: string | null;
  expiresAt: number;
};
export type DeviceCodes = ReturnType<typeof createDeviceCodes>;

const ALPHABET = 'BCDFGHJKLMNPQRSTVWXZ';
const LIFE_MS = 10 * MINUTE_MS;
const POLL_INTERVAL_S = 5;
const SELECT = `SELECT userCode, state, accountId, expiresAt, installId, name, platform, appVersion, parentId
  FROM device_codes`;

export type DeviceCodesDeps = {
  logins: Pick<Logins, 'begin' | 'isUnused'>;
  /** Throws when that account may not join the desktop's chat. */
  checkChatAccount: (accountId: string, parentId: string) => void;
};

export function createDeviceCodes({ database, clock }: Frame, { logins, checkChatAccount }: DeviceCodesDeps) {
  database.migrate('device_codes', [
    `CREATE TABLE device_codes (
      digest TEXT PRIMARY KEY, userCode TEXT NOT NULL UNIQUE, state TEXT NOT NULL,
      accountId TEXT REFERENCES accounts ON DELETE CASCADE, expiresAt INTEGER NOT NULL,
      installId TEXT NOT NULL, name TEXT NOT NULL, platform TEXT NOT NULL, appVersion TEXT NOT NULL)`,
    'ALTER TABLE device_codes ADD COLUMN parentId TEXT',
  ]);

  const find = (userCode: string) =>
    database.get<DeviceCode>(`${SELECT} WHERE userCode = ? AND expiresAt > ?`, userCode, clock.now());

  /** False when the code has expired, or was decided otherwise. The same may be asked again: its answer can get lost. */
  function decide(userCode: string, state: DeviceCode['state'], accountId: string | null) {
    const sql = `UPDATE device_codes SET state = ?, accountId = ?
      WHERE userCode = ? AND state = 'pending' AND expiresAt > ?`;
    database.run(sql, state, accountId, userCode, clock.now());
    return find(userCode)?.accountId === accountId;
  }

  return Object.freeze({
    begin({ installId, name, platform, appVersion }: Computer, parentId: string | null = null) {
      const [deviceCode, userCode] = [newSecret(), newCode(ALPHABET, 4)];
      database.run('DELETE FROM device_codes WHERE expiresAt <= ?', clock.now() - LIFE_MS);
      const expiresAt = clock.now() + LIFE_MS;
      database.insert('device_codes', {
        installId,
        name,
        platform,
        appVersion,
        parentId,
        digest: digestOf(deviceCode),
        userCode,
        state: 'pending',
        expiresAt,
      });
      return { deviceCode, userCode, expiresInS: LIFE_MS / SECOND_MS, intervalS: POLL_INTERVAL_S };
    },
    find,
    /** Oldest first. */
    pending: () =>
      database.all<DeviceCode>(`${SELECT} WHERE state = 'pending' AND expiresAt > ? ORDER BY rowid`, clock.now()),
    approve: (userCode: string, accountId: string) => decide(userCode, 'approved', accountId),
    deny: (userCode: string) => decide(userCode, 'denied', null),
    /** The desktop's poll: its tokens, until they are used; before that a refusal that says how things stand. */
    redeem(deviceCode: string, installId: string) {
      const code = database.get<DeviceCode>(
        `${SELECT} WHERE digest = ? AND installId = ?`,
        digestOf(deviceCode),
        installId,
      );
      const isSpent = code?.state === 'used' && !logins.isUnused(code.accountId!, installId);
      if (!code || isSpent) throw new Refusal(400, 'invalid_grant', 'This code is not known.');
      if (code.state === 'denied') throw new Refusal(400, 'access_denied', 'The sign-in was denied.');
      if (code.expiresAt <= clock.now()) throw new Refusal(400, 'expired_token', 'This code has expired.');
      if (!code.accountId) throw new Refusal(400, 'authorization_pending', 'Nobody has decided yet.');
      if (code.parentId !== null) checkChatAccount(code.accountId, code.parentId);
      const tokens = logins.begin(code.accountId, code, code.parentId);
      database.run("UPDATE device_codes SET state = 'used' WHERE userCode = ?", code.userCode);
      return tokens;
    },
  });
}
