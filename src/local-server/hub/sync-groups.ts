// Keeps one sealed document for each sync group. The hub cannot open it, and knows the group's key only by its digest.
import type { Context } from 'hono';
import * as v from 'valibot';
import type { Accounts } from '../account/accounts';
import { isoTime } from '../frame/clock';
import type { Frame } from '../frame/frame';
import type { Routes } from '../frame/front-door';
import { notFound, Refusal, tokenRefused } from '../frame/refusal';
import { type NodeRequest, readBody } from '../frame/request-body';
import { bearerOf, digestOf } from '../frame/secrets';
import type { Device, Devices } from './devices';
import type { Inventories } from './inventories';
import type { Links } from './links';

/**
 * Serves reading, writing and deleting of one encrypted document for each group id. Each request
 * passes `admit`, which needs a device token and a group key and compares the key and the account
 * with the stored row, if there is one. A write names the version that it replaces and raises it
 * by one. After a write or a delete, the account's other connected devices that handle
 * `sync_changed` get that bare frame, which carries no content.
 */
export type SyncGroupsDeps = {
  accounts: Pick<Accounts, 'get'>;
  devices: Pick<Devices, 'withToken'>;
  links: Pick<Links, 'announce' | 'list'>;
  inventories: Pick<Inventories, 'handles' | 'onHandles'>;
};
type Group = {
  accountId: string;
  keyDigest: string;
  version: number;
  ciphertext: Buffer;
  nonce: Buffer;
  updatedAt: number;
};

const PATH = '/v1/sync/:id{[0-9a-f]{32}}';
const CHANGED = 'sync_changed';
const MAX_CIPHERTEXT_BYTES = 262_144;
/**
 * Base64 turns 262,144 bytes into 349,528 characters, so the largest document fits with room for
 * the nonce and the JSON around it.
 */
const MAX_BODY_BYTES = 409_600;

/**
 * The base64 check comes before the decoding because `Buffer.from` skips characters that it does
 * not know instead of failing. The lengths checked in `Sealed` are therefore those of the decoded
 * bytes.
 */
const Bytes = v.pipe(
  v.string(),
  v.base64(),
  v.transform((text) => Buffer.from(text, 'base64')),
);
const Sealed = v.object({
  ciphertext: v.pipe(
    Bytes,
    v.check(({ length }) => length >= 16),
  ),
  nonce: v.pipe(
    Bytes,
    v.check(({ length }) => length === 12),
  ),
});

export function serveSyncGroups(routes: Routes, { database, clock }: Frame, deps: SyncGroupsDeps) {
  const { accounts, devices, links, inventories } = deps;
  database.migrate('sync_groups', [
    `CREATE TABLE sync_groups (
      id TEXT PRIMARY KEY, accountId TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE, keyDigest TEXT NOT NULL,
      version INTEGER NOT NULL, ciphertext BLOB NOT NULL, nonce BLOB NOT NULL, updatedAt INTEGER NOT NULL)`,
  ]);

  function needDevice(token: string | undefined): Device {
    if (!token) throw new Refusal(426, 'upgrade_required', 'Sync needs a computer that is signed in.');
    const device = devices.withToken(token);
    if (!device) throw new Refusal(401, 'invalid_device_token', 'This device is not known.');
    if (!device.loginId) throw new Refusal(403, 'device_not_account', 'This device was not paired by signing in.');
    if (accounts.get(device.accountId)?.status !== 'active') {
      throw new Refusal(403, 'account_inactive', 'This account is not active.');
    }
    return device;
  }

  /** A group belongs to the key and the account of its first write. */
  function admit({ req }: Context<NodeRequest>) {
    const device = needDevice(req.header('X-HV-Device-Token'));
    const key = bearerOf(req.header('Authorization'));
    if (!key || !/^[\w-]{43}$/.test(key)) throw tokenRefused(key);
    const [id, keyDigest] = [req.param('id')!, digestOf(key)];
    const group = database.get<Group>('SELECT * FROM sync_groups WHERE id = ?', id);
    // The key is compared before the account, so only somebody who holds the group's key is told
    // that it belongs to another account.
    if (group && group.keyDigest !== keyDigest) throw tokenRefused(key);
    if (group && group.accountId !== device.accountId) {
      throw new Refusal(403, 'sync_group_other_account', 'This group belongs to another account.');
    }
    // `group` is undefined for an id that was never written or was deleted. Reading and deleting
    // answer that with not found; writing creates the group.
    return { device, id, keyDigest, group };
  }

  function tellOthers(writer: Device) {
    for (const link of links.list(writer.accountId)) {
      if (link.device.id !== writer.id && inventories.handles(link, CHANGED)) link.send({ type: CHANGED });
    }
  }

  links.announce(CHANGED);
  // A computer that was away has missed what was said meanwhile.
  inventories.onHandles(CHANGED, (link) => link.send({ type: CHANGED }));

  routes.get(PATH, (call) => {
    const { group } = admit(call);
    if (!group) throw notFound();
    return call.json({
      version: group.version,
      ciphertext: group.ciphertext.toString('base64'),
      nonce: group.nonce.toString('base64'),
      updated_at: isoTime(group.updatedAt),
    });
  });

  routes.put(PATH, async (call) => {
    const { ciphertext, nonce } = await readBody(call, Sealed, MAX_BODY_BYTES);
    // Nothing waits from here on, so no other write can come between the check of the version and this one.
    const { device, id, keyDigest, group } = admit(call);
    // Measured on the decoded bytes, and only after `admit`, so a caller without the right to the
    // group gets that refusal first.
    if (ciphertext.length > MAX_CIPHERTEXT_BYTES) throw new Refusal(413, 'too_large', 'This document is too large.');
    const expected = call.req.header('If-Match') ?? '';
    // Bare digits only: `3` is accepted, `"3"` in quotes is not. Fifteen digits stay below the
    // largest integer that a number holds exactly, so the comparison below is exact.
    if (!/^\d{1,15}$/.test(expected)) throw new Refusal(428, 'invalid_request', 'If-Match must name a version.');
    const held = group?.version ?? 0;
    // If two desktops hold version 4 and both write with `If-Match: 4`, the first gets 5 and the
    // second gets 409 with version 5, its document not stored. A new group is written with 0 and
    // becomes version 1; after a delete the count starts at 0 again.
    if (Number(expected) !== held) return call.json({ version: held }, 409);

    // In the order of the table's columns, since the insert names none. For an existing group,
    // `admit` has made sure that account and digest equal the stored ones, so replacing the row
    // does not change its owner.
    const row = [id, device.accountId, keyDigest, held + 1, ciphertext, nonce, clock.now()];
    database.run('INSERT OR REPLACE INTO sync_groups VALUES (?, ?, ?, ?, ?, ?, ?)', ...row);
    tellOthers(device);
    return call.json({ version: held + 1 }, group ? 200 : 201);
  });

  routes.delete(PATH, (call) => {
    const { device, id, group } = admit(call);
    if (!group) throw notFound();
    database.run('DELETE FROM sync_groups WHERE id = ?', id);
    database.settle();
    tellOthers(device);
    return call.body(null, 204);
  });
}
