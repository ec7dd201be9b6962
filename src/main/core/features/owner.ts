// Gives the owner gate a place in the application.
import { publishTestHook } from '../../base/development/test-hook';
import type { OwnerGate } from '../../online/owner/contract';
import { createOwnerFile } from '../../online/owner/owner-file';
import { createOwnerGate } from '../../online/owner/owner-gate';
import { createOwnerTestHook } from '../../online/owner/test-hook';
import { ownerUiPart } from '../../online/owner/ui-part';
import { giveUpWipe, isWipeUnfinished } from '../quit/wipe-local-data';
import { listPartitions } from '../restore/partition-sweep';
import type { Feature, FeatureDeps } from './feature';

export function wireOwner(deps: FeatureDeps): Feature<OwnerGate, 'owner'> {
  const { overrides, userData, core, features, wipeLocalData, lang, now } = deps;
  const log = deps.log.child('owner');
  const { registry } = core;
  const { gate, followAccount } = createOwnerGate({
    userData,
    account: () => features.account,
    hasData: () => registry.list().length > 0 || features.chat.hasLocalData() || isWipeUnfinished(userData),
    hasStrayStorage: () => listPartitions(userData).some((id) => !registry.pendingPurge().includes(id)),
    hasLockedServices: () => registry.list().some(({ id }) => features.lock.isServiceLocked(id)),
    wipeLocalData: () => wipeLocalData('newcomer'),
    unpairHub: async () => features.hub.unpair(),
    lang,
    now,
    log,
  });
  if (overrides.e2e) {
    publishTestHook('__hvOwnerTest', createOwnerTestHook(gate, createOwnerFile(userData, now)));
    log.warn('hook uji pemilik data lokal aktif (HV_E2E=1)');
  }
  return {
    service: gate,
    ui: ownerUiPart(gate),
    // Before the account loads, and so the first to hear of it: everybody else finds the gate up to date.
    load() {
      features.account.onChange(followAccount);
      gate.onChange(() => gate.state() === 'ok' && giveUpWipe(userData));
    },
    // A wipe does not change the account's state, so the gate would not hear of it otherwise.
    clearLocalData: followAccount,
  };
}
