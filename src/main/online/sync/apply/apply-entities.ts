// Writes the group's records into the local stores, and keeps the shadow in step with what was really written.
import type { EntityKind } from '../../../../shared/online/sync-status';
import { errorCode } from '../document/apply-error';
import { hashOf } from '../document/canonical-json';
import type { LiveRecord } from '../document/sync-doc';
import { after } from '../engine/group-clock';
import type { LocalEntity } from '../local/local-store';
import { recordHash } from '../merge/last-writer';
import type { EntityOp, EntityRef } from '../merge/merge-docs';
import type { ShadowEntry } from '../merge/shadow';
import { defaultProfileKey, type Outcome, type Pass, profileRefState } from './pass';

/**
 * The shadow is written last, from what the store holds after the write, and stays untouched when
 * the user has edited the copy. Whatever cannot be written yet leaves through postpone.
 */
export async function applyLive(pass: Pass, { kind, key }: EntityRef, record: LiveRecord): Promise<Outcome> {
  const { adapter, state, translator, expected } = pass;
  const entries = state.entities[kind];
  const entry = entries.get(key);
  const copyId = entry?.localId ?? null;
  if (copyId !== null && expected.isEdited(kind, copyId)) return 'left_to_user';

  // Only an entry with no deletion passes its formerId on. Once applyDead has set deletedAt,
  // create gets the record's key instead.
  const formerId = entry?.deletedAt === null ? entry.formerId : undefined;
  const agreed: ShadowEntry = {
    localId: null,
    localHash: null,
    time: record.updatedAt,
    deletedAt: null,
    isPending: false,
    groupHash: recordHash(record),
    replacedIcon: entry?.replacedIcon,
  };
  /** Every later merge hands the record over again. */
  function postpone(outcome: 'postponed' | 'failed') {
    // With a copy, the old entry stays, old groupHash included, so nothing claims that the copy
    // matches this record. Without one, agreed goes in with formerId, and its null deletedAt lets
    // the next attempt read that id again.
    entries.set(key, {
      ...(entry?.localId ? { ...entry, isPending: false } : { ...agreed, formerId }),
      isUnapplied: true,
    });
    return outcome;
  }

  // A service is never made without its network profile, and never loses its route to one that is gone.
  const data = translator.toLocal(kind, record.data);
  const route = kind === 'services' ? (record.data.networkProfileId ?? null) : null;
  const routeState = profileRefState(pass, route);
  // A new service without a route would follow the group's default profile, so it waits for that
  // one too. A copy that exists already does not.
  const isNewFollower = kind === 'services' && route === null && copyId === null;
  if (routeState === 'pending' || (isNewFollower && profileRefState(pass, defaultProfileKey(pass)) === 'pending')) {
    pass.warnOnce(`ref:${key}`, 'layanan dari sinkron ditunda: profil jaringannya belum ada di perangkat ini');
    return postpone('failed');
  }
  if (routeState === 'dead' && copyId === null) return postpone('postponed');
  const keepsRoute = entry?.keepsRoute === true && copyId !== null && route === null;
  // Leaving the field out, rather than sending null, lets the other fields arrive while the copy's
  // route stays.
  if (routeState === 'dead' || keepsRoute) delete data.networkProfileId;

  const hasOwnIcon = copyId !== null && adapter.entity(kind, copyId)?.data.iconDataUrl === undefined;
  // The incoming icon is dropped only if it hashes to the one noted as replaced. Any other icon is
  // new to this copy and goes through.
  if (hasOwnIcon && entry?.replacedIcon && hashOf(data.iconDataUrl) === entry.replacedIcon) delete data.iconDataUrl;

  let localId = copyId;
  let updated: LocalEntity | undefined;
  try {
    if (localId === null) localId = await adapter.create(kind, data, formerId ?? key);
    else updated = await adapter.update(kind, localId, data);
  } catch (error) {
    pass.warnOnce(`apply:${kind}:${key}`, 'rekaman sinkron gagal diterapkan', { kind, error: errorCode(error) });
    return postpone('failed');
  }
  const entity = updated ?? adapter.entity(kind, localId);
  // Without this, the next isEdited would take the pass's own write for an edit by the user.
  expected.wrote(kind, localId, entity);
  const localHash = entity ? translator.fingerprint(kind, entity) : null;
  const written = { ...agreed, localId, localHash, writtenInRun: pass.session };
  // The kept route differs from the group's record, so the entry stays pending. The keepsRoute
  // flag itself is not carried into the new entry.
  entries.set(key, keepsRoute ? { ...written, isPending: true, time: after(record.updatedAt, pass.stamp()) } : written);
  if (keepsRoute) return 'updated_keeping_route';
  return copyId === null ? 'created' : 'updated';
}

/** One that survives is found again by the next detection, since the shadow holds its id as deleted. */
export async function removeCopy(pass: Pass, kind: EntityKind, localId: string, warning: string): Promise<Outcome> {
  try {
    await pass.adapter.remove(kind, localId);
    return 'removed';
  } catch (error) {
    pass.log.warn(warning, { kind, error: errorCode(error) });
    return 'failed';
  } finally {
    // Runs after a failure too: wrote reads the store again, so the expectation follows what is
    // really there.
    pass.expected.wrote(kind, localId);
  }
}

export async function applyDead(pass: Pass, { kind, key, record }: EntityOp): Promise<Outcome> {
  const entries = pass.state.entities[kind];
  const { localId: copyId = null, formerId } = entries.get(key) ?? {};
  if (copyId !== null && pass.expected.isEdited(kind, copyId)) return 'left_to_user';
  const warning = 'penghapusan dari sinkron gagal diterapkan';
  const outcome = copyId === null ? 'nothing_to_do' : await removeCopy(pass, kind, copyId, warning);
  // A record without deletedAt counts as deleted when it was last updated: with updatedAt 50, both
  // times become 50.
  const { updatedAt, deletedAt = updatedAt } = record;
  entries.set(key, {
    localId: null,
    formerId: copyId ?? formerId,
    localHash: null,
    time: updatedAt,
    deletedAt,
    isPending: false,
    groupHash: recordHash(record),
  });
  return outcome;
}
