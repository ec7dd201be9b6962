// Lets an end-to-end test, through a debugger on the core, look into the link and play its surroundings.
import type { Logger } from '../../../base/logging/log';
import type { Forwarding } from '../forwarding/forwarding';
import type { HandledFeatures } from '../gates/handled-features';
import type { HubStreams } from '../hub-streams';
import type { HubLink } from '../link/hub-link';
import type { ScriptedObserver } from './scripted-observer';

export type Probed = {
  streams: Pick<HubStreams, 'inbox' | 'calls'>;
  link: Pick<HubLink, 'onSystemSuspend'>;
  handled: Pick<HandledFeatures, 'appFeatures'>;
  forwarding: Pick<Forwarding, 'notices' | 'config'>;
};
export type HubTestHook = ReturnType<typeof installHubTestHook>;

export function createHubProbes({ streams, link, handled, forwarding }: Probed, isSuspendWired: () => boolean) {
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
