// Sets up the targets of a page: its own, those of its cross-site frames, and its workers. All that must be there before
// a document runs is sent at once, and nothing is waited for: a new popup answers late.
import type { PageSettings } from '../../api';
import type { ReportError } from '../../events';
import type { RtcGuard } from '../media/rtc-guard';
import type { Protocol, ProtocolTarget } from '../protocol/protocol';
import type { PartitionSetup, TargetOwner } from '../target';
import type { FirstScripts } from './first-scripts';
import { resolveTraceRemoval } from './host-traces';
import type { PageFrames } from './page-frames';
import type { PageTraits } from './page-traits';
import { leaveWorker, OWN_WORKER_TYPES, releaseWorker } from './page-workers';

export type TargetSetupDeps = {
  settings: PageSettings;
  scripts: Pick<FirstScripts, 'listFor' | 'worldOf'>;
  /** By them the host's script in the page and the host know each other. */
  secrets: Parameters<FirstScripts['listFor']>[1];
  traits: Pick<PageTraits, 'identity' | 'tellIdentity' | 'tellColourScheme'>;
  rtcGuard: Pick<RtcGuard, 'follow'>;
  partition: PartitionSetup;
  owner: TargetOwner;
  frames: Pick<PageFrames, 'parentIdOf'>;
  protocol: () => Protocol;
  /** In the developer tools. */
  isConsoleRead: boolean;
  /** From now on the page hears this target. `parentId` is that of a cross-site frame's own target. */
  follow: (target: ProtocolTarget, parentId: string | null) => void;
  report: ReportError;
};

/** Long after a service worker has heard from its partition whom it speaks for. */
const INTRODUCED_AFTER_MS = 5_000;

export function createTargetSetup(deps: TargetSetupDeps) {
  const { settings, scripts, secrets, traits, rtcGuard, partition, owner, frames, protocol, follow, report } = deps;
  const world = scripts.worldOf(settings);

  function takeWorker(worker: ProtocolTarget, parent: ProtocolTarget, isServiceWorker: boolean) {
    if (!isServiceWorker) return releaseWorker(worker, parent, traits.identity());
    partition.speakForWorker(worker);
    // Its partition may be a little later, and it would begin as the browser itself.
    worker.send('Network.setUserAgentOverride', traits.identity());
    partition.workerGuard.whenBegun(worker).then(() => leaveWorker(worker, parent, INTRODUCED_AFTER_MS));
  }

  /** Settles when the partition has said what must be known before the first request. */
  function prepare(target: ProtocolTarget, parentId: string | null, isPopup: boolean): Promise<void> {
    follow(target, parentId);
    protocol().onAttached(target, ({ sessionId, targetId, type }) => {
      const isServiceWorker = type === 'service_worker';
      if (isServiceWorker || OWN_WORKER_TYPES.includes(type))
        return takeWorker(protocol().adopt(sessionId, targetId, 'worker'), target, isServiceWorker);
      const child = protocol().adopt(sessionId, targetId, 'frame');
      prepare(child, frames.parentIdOf(targetId) ?? target.id, false)
        .catch((error) => child.isGone || report(error))
        .finally(() => void child.send('Runtime.runIfWaitingForDebugger')); // it may be gone by now
    });
    target.send('Page.enable');
    target.send('Page.setLifecycleEventsEnabled', { enabled: true });
    target.send('Runtime.enable');
    target.send('Runtime.addBinding', { name: secrets.binding, ...(world && { executionContextName: world }) });
    if (world !== '') {
      const source = resolveTraceRemoval({ isConsoleRead: deps.isConsoleRead });
      target.send('Page.addScriptToEvaluateOnNewDocument', { source, runImmediately: isPopup });
    }
    rtcGuard.follow(target);
    // The partition's scripts run first, and so see also what the page's own scripts ask of the browser.
    const prepared = partition.prepare(target, owner);
    for (const { source, worldName } of scripts.listFor(settings, secrets)) {
      target.send('Page.addScriptToEvaluateOnNewDocument', { source, worldName, runImmediately: isPopup });
    }
    target.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: ['iframe', 'service_worker', ...OWN_WORKER_TYPES].map((type) => ({ type })),
    });
    traits.tellColourScheme(target);
    // After the partition's own text, which holds for all of its pages. Without the facts, sites would read in each
    // request that they are embedded.
    traits.tellIdentity(target);
    return prepared;
  }

  return Object.freeze({ prepare });
}
