// The group that this computer belongs to, if any: its key file, what is remembered of it, and its engine.
import { randomBytes } from 'node:crypto';
import { existsSync, readFileSync, rmSync } from 'node:fs';
import * as v from 'valibot';
import { attempt } from '../../../../shared/base/attempt';
import { matching, wholeNumber } from '../../../../shared/base/schema-rules';
import { writeAtomic } from '../../../base/storage/atomic-write';
import { JsonStore } from '../../../base/storage/json-store';
import { errorCode } from '../document/apply-error';
import { SyncEngine } from '../engine/sync-engine';
import { createSyncApi, type SyncApi } from '../group/sync-api';
import { deriveSyncKeys, groupFingerprint, type SyncKeys } from '../group/sync-keys';
import type { LocalAdapter } from '../local/local-adapter';
import { GroupIdSchema } from '../merge/shadow-file';
import { createShadowStore, type ShadowStore } from '../merge/shadow-store';
import { scanIncidents } from './incidents';
import { type SyncDeps, syncFiles } from './sync-deps';

export type ActiveGroup = {
  groupId: string;
  fingerprint: string;
  api: SyncApi;
  keys: SyncKeys;
  shadow: ShadowStore;
  engine: SyncEngine;
};
export type Membership = ReturnType<typeof createMembership>;

const KeyFileSchema = v.object({ v: v.literal(1), secret: matching(/^[0-9a-f]{40}$/) });

const orNull = <Schema extends v.GenericSchema>(schema: Schema) => v.optional(v.nullable(schema), null);
const Whole = wholeNumber(0, Number.MAX_SAFE_INTEGER);
const StateSchema = v.object({
  v: v.optional(v.literal(1), 1),
  groupId: orNull(GroupIdSchema),
  fingerprint: orNull(v.pipe(v.string(), v.maxLength(16))),
  lastSyncedAt: orNull(v.pipe(v.string(), v.maxLength(64))),
  remoteVersion: orNull(Whole),
  /** When a round last found the hub's document older than one merged before. */
  rollbackAt: orNull(Whole),
});
type Remembered = v.InferOutput<typeof StateSchema>;

export function createMembership(deps: SyncDeps, adapter: LocalAdapter) {
  const { userData, secrets, settings, fetch, hubUrl, hub, timers, now, log } = deps;
  const files = syncFiles(userData);
  const session = randomBytes(8).toString('hex');
  const store = new JsonStore<Remembered>({
    path: files.state,
    schema: StateSchema,
    defaults: () => ({}),
    debounceMs: 0,
    onError: (err, context) => log.warn('status sinkron: operasi berkas gagal', { context, err }),
  });
  let active: ActiveGroup | null = null;
  let keyProblem: 'unavailable' | 'unreadable' | null = null;

  const hasKeyring = () =>
    attempt(
      () => secrets.isAvailable(),
      () => false,
    );

  const apiOf = (keys: SyncKeys) =>
    createSyncApi({
      fetch,
      timers,
      now,
      hubUrl,
      keys,
      deviceToken: hub.syncCredential,
      deviceTokenOrigin: hub.status().hubUrl,
    });

  const openEngine = (shadow: ShadowStore) =>
    new SyncEngine({
      adapter,
      shadow,
      log,
      now,
      session,
      includeSecrets: () => settings.get().sync.includeNetworkSecrets,
      incidents: () => scanIncidents(userData, now()),
      knownRemoteVersion: () => (store.get().groupId === shadow.state.groupId ? (store.get().remoteVersion ?? 0) : 0),
    });

  /** "auto": a whole shadow of that group goes on as it was; without one the group's document is adopted again. */
  function activate(secret: Uint8Array, adopt: boolean | 'auto'): ActiveGroup {
    const keys = deriveSyncKeys(secret);
    const { groupId } = keys;
    const shadow = createShadowStore(files.shadow, log);
    // A shadow without a key is left over from an earlier membership, and would take all that is gone for deleted.
    if (adopt !== 'auto' || shadow.lost || shadow.state.groupId !== groupId) shadow.reset(groupId, adopt !== false);
    const fingerprint = groupFingerprint(groupId);
    active = { groupId, fingerprint, api: apiOf(keys), keys, shadow, engine: openEngine(shadow) };
    keyProblem = null;
    return active;
  }

  function readSecret(): Buffer | null {
    try {
      return Buffer.from(v.parse(KeyFileSchema, JSON.parse(secrets.decrypt(readFileSync(files.key)))).secret, 'hex');
    } catch {
      log.warn('kunci sinkron tidak bisa dibaca di komputer ini');
      return null;
    }
  }

  return Object.freeze({
    active: () => active,
    keyProblem: () => keyProblem,
    isMember: () => active !== null || existsSync(files.key),
    remembered: () => store.get(),
    hasKeyring,
    apiOf,

    /** Notes what changes here, also while the key cannot be read. */
    localEngine(): SyncEngine | null {
      if (active) return active.engine;
      const shadow = existsSync(files.shadow) ? createShadowStore(files.shadow, log) : null;
      return shadow && !shadow.lost ? openEngine(shadow) : null;
    },

    /** Takes up the group of the key file. A key that cannot be read is never overwritten. */
    load() {
      if (active) return;
      keyProblem = null;
      if (!existsSync(files.key)) return;
      const isAvailable = hasKeyring();
      const secret = isAvailable ? readSecret() : null;
      if (secret) activate(secret, 'auto');
      else keyProblem = isAvailable ? 'unreadable' : 'unavailable';
    },

    /** Null when the key cannot be stored. */
    enter(secret: Buffer, { adopt }: { adopt: boolean }): ActiveGroup | null {
      try {
        writeAtomic(files.key, secrets.encrypt(JSON.stringify({ v: 1, secret: secret.toString('hex') })));
      } catch (error) {
        log.error('kunci sinkron gagal disimpan', { error: errorCode(error) });
        return null;
      }
      const group = activate(secret, adopt);
      store.set(v.parse(StateSchema, { groupId: group.groupId, fingerprint: group.fingerprint }));
      return group;
    },

    remember({ groupId, fingerprint }: ActiveGroup, changes: Partial<Remembered>) {
      store.set({ ...store.get(), groupId, fingerprint, ...changes });
    },

    /** Throws when a file stays: with its key this computer would be a member again after the next start. */
    forget() {
      active?.shadow.remove();
      [active, keyProblem] = [null, null];
      store.set(v.parse(StateSchema, {}));
      const failures: unknown[] = [];
      for (const path of Object.values(files)) {
        attempt(
          () => rmSync(path, { force: true }),
          (error) => failures.push(error),
        );
      }
      if (failures.length > 0) throw failures[0];
    },
  });
}
