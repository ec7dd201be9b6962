// The fingerprint that each other computer had when this one first sent to it, or when the user last compared it.
import { join } from 'node:path';
import * as v from 'valibot';
import type { PeerPin } from '../../../../shared/online/transfer-status';
import type { Logger } from '../../../base/logging/log';
import { Fingerprint, Id, text } from '../value-rules';
import { openStore } from './open-store';

export type PeerPins = ReturnType<typeof createPeerPins>;

const PEERS_FILE = 'peers.json';
/**
 * 90 days, counted from the last time the server listed the computer.
 */
const PEER_PIN_RETENTION_MS = 90 * 24 * 60 * 60_000;
const Time = text(1, 64);
const PinSchema = v.object({
  fingerprint: Fingerprint,
  firstSeenAt: Time,
  verifiedAt: v.nullish(Time, null),
  lastListedAt: v.optional(Time),
});
const PeersFileSchema = v.object({ v: v.optional(v.literal(1), 1), peers: v.optional(v.record(Id, PinSchema), {}) });
type PeersFile = v.InferOutput<typeof PeersFileSchema>;

export function createPeerPins({ folder, log, now }: { folder: string; log: Logger; now: () => number }) {
  const { store, clear } = openStore<PeersFile>(
    { path: join(folder, PEERS_FILE), schema: PeersFileSchema },
    { v: 1, peers: {} },
    log,
  );
  const pins = () => store.get().peers;

  // Overwrites the fingerprint but keeps the date of the first sight. An unverified pin also
  // clears an earlier `verifiedAt`, since that spoke for the old fingerprint.
  function pin(id: string, fingerprint: string, isVerified: boolean) {
    const time = new Date(now()).toISOString();
    const next = {
      fingerprint,
      firstSeenAt: pins()[id]?.firstSeenAt ?? time,
      verifiedAt: isVerified ? time : null,
      lastListedAt: time,
    };
    store.set({ v: 1, peers: { ...pins(), [id]: next } });
  }

  return Object.freeze({
    // 'trusted' says only that the fingerprint is the pinned one. It does not look at
    // `verifiedAt`, so a pin made by a first sending counts as well.
    state(id: string, fingerprint: string): PeerPin {
      const pinned = pins()[id]?.fingerprint;
      return pinned === undefined ? 'new' : pinned === fingerprint ? 'trusted' : 'changed';
    },
    pinFirst(id: string, fingerprint: string) {
      // A pin that exists stays even when the fingerprint differs. Otherwise sending would hide
      // the change, and `state` would no longer say 'changed'; only `trust` replaces it.
      if (!pins()[id]) pin(id, fingerprint, false);
    },
    trust: (id: string, fingerprint: string) => pin(id, fingerprint, true),
    /** Also forgets those that the server has not listed for long. */
    noteListed(ids: readonly string[]) {
      const kept = Object.entries(pins()).flatMap(([id, known]) => {
        if (ids.includes(id)) return [[id, { ...known, lastListedAt: new Date(now()).toISOString() }] as const];
        // A computer last listed 91 days ago is dropped, one listed 89 days ago stays. A date that
        // cannot be parsed gives NaN, the comparison is false, and the pin stays.
        return now() - Date.parse(known.lastListedAt ?? known.firstSeenAt) > PEER_PIN_RETENTION_MS
          ? []
          : [[id, known] as const];
      });
      const peers = Object.fromEntries(kept);
      // Skips the write when nothing has changed, for instance when none of the listed computers
      // is pinned.
      if (JSON.stringify(peers) !== JSON.stringify(pins())) store.set({ v: 1, peers });
    },
    clear,
    flush: () => store.flush(),
  });
}
