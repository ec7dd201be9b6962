// Keeps team.json. Every change is written at once, so that no crash forgets a wrong PIN.

import { TEAM_LIMITS, TEAM_UUID_PATTERN } from '../../../../shared/sharing/team-contract';
import type { Logger } from '../../../base/logging/log';
import { JsonStore, type PersistentFailure } from '../../../base/storage/json-store';
import type { PinCounters } from '../../live-view/pin/pin-failures';
import { hashPin, type PinRecord, type PinScryptParams, verifyPinRecord } from '../../live-view/pin/pin-record';
import { newTeamFile, noMember, salvageTeamFile, type TeamFile, TeamFileSchema } from './team-file';

export type TeamOwnerStoreDeps = {
  path: string;
  now: () => number;
  log: Logger;
  onPersistentFailure?: (failure: PersistentFailure) => void;
  scryptParams?: PinScryptParams;
};
export type TeamOwnerStore = ReturnType<typeof createTeamOwnerStore>;

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);

export function createTeamOwnerStore({ path, now, log, onPersistentFailure, scryptParams }: TeamOwnerStoreDeps) {
  const file = new JsonStore({
    path,
    schema: TeamFileSchema,
    defaults: newTeamFile,
    repair: salvageTeamFile,
    debounceMs: 0,
    onError: (err, context) => log.warn('team.json bermasalah', { context, err }),
    onPersistentFailure,
  });
  const isReadable = () => file.loadProblem() !== 'unreadable';

  function change(patch: Partial<TeamFile>) {
    const next = { ...file.get(), ...patch };
    if (!isSame(next, file.get())) file.set(next);
  }
  function changeMember(id: string, record: TeamFile['members'][string]) {
    change({ members: { ...file.get().members, [id]: record } });
  }
  const member = (id: string) => structuredClone(file.get().members[id] ?? noMember());
  const idsWhere = (isWanted: (record: TeamFile['members'][string]) => boolean) =>
    Object.entries(file.get().members)
      .filter(([, record]) => isWanted(record))
      .map(([id]) => id)
      .sort();

  if (file.loadProblem() === 'corrupt') {
    log.warn('team.json rusak; Akses tim di PC ini dimatikan sampai pemilik menyalakannya lagi');
    change({ enabled: false });
  }

  return Object.freeze({
    problem: () => file.loadProblem(),
    isReadable,
    enabled: () => isReadable() && file.get().enabled,
    setEnabled: (enabled: boolean) => change({ enabled }),

    member,
    pinnedIds: () => (isReadable() ? idsWhere(({ pin }) => pin !== null) : []),
    allIds: () => idsWhere(() => true),
    hashPin: (pin: string) => hashPin(pin, now, scryptParams),
    /** Forgets all wrong guesses, too. */
    setPin: (id: string, pin: PinRecord) => changeMember(id, { ...noMember(), pin }),
    clearPin(id: string) {
      const { [id]: _removed, ...members } = file.get().members;
      change({ members });
    },
    async verify(id: string, pin: string) {
      const record = isReadable() ? member(id).pin : null;
      return record !== null && verifyPinRecord(pin, record);
    },
    saveCounters: (id: string, { failures, lockedUntil }: Pick<PinCounters, 'failures' | 'lockedUntil'>) =>
      changeMember(id, { ...member(id), failures, lockedUntil }),
    /** Answers whom it has removed. */
    prune(staying: ReadonlySet<string>): string[] {
      const leaving = idsWhere(() => true).filter((id) => !staying.has(id));
      const members = Object.entries(file.get().members).filter(([id]) => staying.has(id));
      if (leaving.length > 0) change({ members: Object.fromEntries(members) });
      return leaving;
    },

    /** Null: no roster was ever seen. */
    knownMembers: () => file.get().knownMembers?.slice() ?? null,
    setKnownMembers(ids: readonly string[]) {
      const known = [...new Set(ids)].filter((id) => TEAM_UUID_PATTERN.test(id)).slice(0, TEAM_LIMITS.rosterMax);
      change({ knownMembers: known });
    },

    panelOwner: () => file.get().panelOwner,
    setPanelOwner: (panelOwner: string | null) => change({ panelOwner }),
    panelSession: () => file.get().panelSession,
    setPanelSession: (panelSession: string | null) => change({ panelSession }),
    flush: () => file.flush(),
    /** After `flush`: whether the file holds all of it. */
    isSaved: () => file.lastError === null,
  });
}
