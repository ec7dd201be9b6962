// Keeps each group in line with its members' device lists, and sends what waits for it.
import { RELAY_LIMITS } from '../../../shared/chat/relay-protocol';
import { EngineError, ignoreRefusal } from '../engine-error';
import type { Conditions } from '../history/conditions';
import type { Directory } from '../identity/directory';
import type { OwnDevice } from '../identity/own-device';
import type { Comebacks } from './comebacks';
import type { Group, Groups } from './groups';
import type { KeyPackages } from './key-packages';
import type { Outbox } from './outbox';
import type { Poster } from './poster';
import { decideUpkeep } from './roster-rules';

export type Upkeep = ReturnType<typeof createUpkeep>;
export type UpkeepDeps = {
  own: Pick<OwnDevice, 'require'>;
  directory: Pick<Directory, 'get'>;
  groups: Groups;
  keyPackages: Pick<KeyPackages, 'claim'>;
  outbox: Pick<Outbox, 'waitingConversations' | 'waitingMessages'>;
  poster: Poster;
  comebacks: Comebacks;
  conditions: Pick<Conditions, 'change'>;
  /** Devices that had no sound key package, with their account. They are tried again when it has news. */
  unreachable: Map<string, string>;
};

const MAX_RACES = 30;

export function createUpkeep({
  own,
  directory,
  groups,
  keyPackages,
  outbox,
  poster,
  comebacks,
  conditions,
  unreachable,
}: UpkeepDeps) {
  /** True when nothing is left to do. */
  async function mend(group: Group, isAboutToSend: boolean) {
    const self = own.require().certificate;
    const { remove, missing } = decideUpkeep(group, self, directory.get);
    // A new device is its own account's business; others add it only so that it misses nothing of theirs.
    const wanted = missing
      .filter(
        ({ accountId, deviceId }) =>
          !unreachable.has(deviceId) && (isAboutToSend || remove.length > 0 || accountId === self.accountId),
      )
      .slice(0, RELAY_LIMITS.groupDevices - group.leaves.length + remove.length);
    const add = await keyPackages.claim(group.id, wanted);
    for (const { accountId, deviceId } of wanted) {
      if (!add.some(({ certificate }) => certificate.deviceId === deviceId)) unreachable.set(deviceId, accountId);
    }
    if (add.length + remove.length === 0) return true;
    try {
      await poster.commit(group, { add, remove });
    } catch (error) {
      if (!(error instanceof EngineError) || error.kind !== 'no_key_packages' || add.length === 0) throw error;
      for (const { certificate } of add) unreachable.set(certificate.deviceId, certificate.accountId);
    }
    return false;
  }

  /** Runs `attempt` until it says that it is done, each time on the group as it is then. */
  async function persist(id: string, attempt: (group: Group) => Promise<boolean>) {
    for (let race = 0; race < MAX_RACES; race++) {
      const group = groups.require(id);
      if (group.isOldCopy && !group.end && !group.problem) await comebacks.comeBack(id);
      else if (await attempt(group)) return;
    }
    throw new EngineError('busy', { detail: 'contended' });
  }

  const settle = (id: string, isAboutToSend: boolean) =>
    persist(id, async (group) => Boolean(group.end || group.problem) || mend(group, isAboutToSend));

  /** True when something went out, or lost a race. */
  async function tend(id: string, hasPosts: boolean) {
    await settle(id, hasPosts);
    const group = groups.require(id);
    if (!hasPosts || groups.conditionOf(group).state !== 'active') return false;
    await poster.sendBatch(group);
    return true;
  }

  /** Where somebody has written comes first, then what was used last. */
  function liveInOrder() {
    const written = new Set(outbox.waitingMessages().map(({ conversationId }) => conversationId));
    const latest = groups.live().reverse();
    return [...latest.filter(({ id }) => written.has(id)), ...latest.filter(({ id }) => !written.has(id))];
  }

  return Object.freeze({
    persist,
    settle,
    /** One batch for each group. True when there may be more to do at once. */
    async tendAll() {
      for (const id of comebacks.strayIds()) await comebacks.comeBack(id);
      const waiting = outbox.waitingConversations();
      let hasWorked = comebacks.strayIds().length > 0;
      for (const { id, epoch } of liveInOrder()) {
        try {
          if (await tend(id, waiting.includes(id))) hasWorked = true;
        } catch (error) {
          ignoreRefusal(error);
          // One group that the relay will not serve must not hold up the others.
          if (['not_connected', 'busy'].includes((error as EngineError).kind)) throw error;
          conditions.change(id, { problem: 'commit_rejected' });
        }
        // Hundreds may have to take in a new device, or come back after a restored backup, and nobody who writes
        // meanwhile waits for them all.
        if (groups.get(id)?.epoch !== epoch) return true;
      }
      return hasWorked;
    },
  });
}
