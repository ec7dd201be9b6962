// Lets an end-to-end test, through a debugger on the core, look into the link and play its surroundings.
import type { Logger } from '../../../base/logging/log';
import type { createHubParts } from '../hub-parts';
import type { ScriptedObserver } from './scripted-observer';

type HubParts = ReturnType<typeof createHubParts>;
export type HubTestHook = ReturnType<typeof installHubTestHook>;

export function createHubProbes({ streams, link, handled, forwarding }: HubParts, isSuspendWired: () => boolean) {
  return Object.freeze({
    inboxStats: () => streams.inbox.stats(),
    suspend: (kind: 'suspend' | 'shutdown') => link.onSystemSuspend(kind),
    flood: (account: string, count: number) => streams.inbox.floodForTest(account, count),
    appFeatures: handled.appFeatures,
    suspendWired: isSuspendWired,
    syncListeners: forwarding.notices.countSyncListeners,
    callStats: () => streams.calls.stats(),
    configCounts: forwarding.config.counts,
    appliedConfig: forwarding.config.appliedVersions,
  });
}

export type TestHookDeps = {
  probes: ReturnType<typeof createHubProbes>;
  scripted: ScriptedObserver | null;
  onSyncChanged(listener: () => void): unknown;
  log: Logger;
};

export function installHubTestHook({ probes, scripted, onSyncChanged, log }: TestHookDeps) {
  const { inboxStats, suspend, flood, appFeatures, suspendWired, syncListeners } = probes;
  let syncChanges = 0;
  onSyncChanged(() => syncChanges++);
  const hook = Object.freeze({
    ...scripted?.probes,
    syncChanged: () => syncChanges,
    inboxStats,
    suspend,
    flood,
    appFeatures,
    suspendWired,
    syncListeners,
  });
  Object.assign(globalThis, { __hvHubTest: hook });
  log.warn('UJI: hook klien hub aktif (HV_TEST_HUB_HOOK / HV_TEST_INBOX_OBSERVER)', { scripted: scripted !== null });
  return hook;
}
