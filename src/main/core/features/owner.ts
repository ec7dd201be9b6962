// Gives the owner gate a place in the application.
import type { OwnerGate } from '../../online/owner/contract';
import { createOwnerGate } from '../../online/owner/owner-gate';
import { ownerUiPart } from '../../online/owner/ui-part';
import { listPartitions } from '../restore/partition-sweep';
import type { Feature, FeatureDeps } from './feature';

export function wireOwner(deps: FeatureDeps): Feature<OwnerGate, 'owner'> {
  const { userData, core, features, wipeLocalData, lang, now, log } = deps;
  const { registry } = core;
  const { gate, followAccount } = createOwnerGate({
    userData,
    account: () => features.account,
    hasData: () => registry.list().length > 0 || features.chat.hasLocalData(),
    hasStrayStorage: () => listPartitions(userData).some((id) => !registry.pendingPurge().includes(id)),
    hasLockedServices: () => registry.list().some(({ id }) => features.lock.isServiceLocked(id)),
    wipeLocalData,
    unpairHub: async () => features.hub.unpair(),
    lang,
    now,
    log: log.child('owner'),
  });
  return {
    service: gate,
    ui: ownerUiPart(gate),
    // Before the account loads, and so the first to hear of it: everybody else finds the gate up to date.
    load: () => void features.account.onChange(followAccount),
    // A wipe does not change the account's state, so the gate would not hear of it otherwise.
    clearLocalData: followAccount,
  };
}
