// Which processes and states belong to the views, for the task manager and for people who look for a fault.

import type { Page } from '../../../../host/api';
import type { PageVisibilitySync } from '../focus/page-visibility';
import { partitionOf } from '../hooks/hook-runner';
import type { HoldTable } from '../leases/hold-table';
import type { LeaseTable } from '../leases/lease-table';
import type { RemoteControl } from '../remote/remote-control';
import type { ViewEntry } from '../service-view';
import type { ServiceSessions } from '../sessions/service-sessions';
import type { SleepAttempts } from '../sleep/sleep-attempts';
import { liveWindow, livingView, type Stage } from '../stage';
import type { ViewsDeps } from '../views-deps';

export type ProcessFactsDeps = {
  application: Pick<ViewsDeps, 'hooks' | 'now'>;
  stage: Stage;
  sessions: Pick<ServiceSessions, 'muxFor'>;
  pageVisibility: Pick<PageVisibilitySync, 'of'>;
  leases: Pick<LeaseTable, 'count'>;
  awakeHolds: Pick<HoldTable, 'reasons'>;
  watchers: Pick<HoldTable, 'count'>;
  remote: Pick<RemoteControl, 'isControlled'>;
  sleepAttempts: Pick<SleepAttempts, 'blockedUntil'>;
};

/** The page's own process comes first. */
function processesOf({ page, popups }: ViewEntry): number[] {
  // Put in first because the order is kept to the end; callers can take the first number as the
  // page's own.
  const ids = [page.processId];
  // Reading the frames can fail while the page changes. The numbers pushed before the failure stay
  // in the list, and the popups are still added afterwards.
  try {
    for (const frame of page.mainFrame?.framesBelow ?? []) ids.push(frame.processId);
  } catch {
    // the frames are just going: those found so far will do
  }
  for (const popup of popups) if (!popup.page.isDestroyed) ids.push(popup.page.processId);
  // Frames often share a process with their page. A Set keeps the first place of each number, so
  // 40, 40, 52, 0 becomes 40, 52. Numbers that are not whole and above zero name no process and
  // are left out.
  return [...new Set(ids)].filter((id) => Number.isInteger(id) && id > 0);
}

/**
 * A destroyed page counts as silent, so a call window that has just closed does not keep the
 * answer at true.
 */
const isHeard = ({ isDestroyed, isAudible }: Page) => !isDestroyed && isAudible;

/**
 * Keeps no state of its own: each method reads the stage and the tables when it is called, so an
 * answer describes that moment only.
 */
export function createProcessFacts(deps: ProcessFactsDeps) {
  const { stage, sessions, leases, awakeHolds, watchers, remote, sleepAttempts } = deps;
  const { hooks, now } = deps.application;

  return Object.freeze({
    /** A call often has a window of its own, and its service's page is silent. */
    isAnyAudible: () =>
      [...stage.views.values()].some(({ page, popups }) =>
        [page, ...[...popups].map((popup) => popup.page)].some(isHeard),
      ),

    servicePids(): ReadonlyMap<string, readonly number[]> {
      // Views whose page is destroyed are left out before their processes are read.
      const live = [...stage.views.values()].filter(({ page }) => !page.isDestroyed);
      // A service without a usable process number is missing from the map instead of having an
      // empty list. Callers must allow for an id that is not there, and can rely on a first number
      // for each that is.
      return new Map(live.map((view) => [view.id, processesOf(view)] as const).filter(([, ids]) => ids.length > 0));
    },

    /** Everything about one view at a glance; null: there is none. */
    debugInfo(id: string) {
      const view = livingView(stage, id);
      // A view can still be listed as living after its page was destroyed, and the page's details
      // are read below, so both are checked.
      if (!view || view.page.isDestroyed) return null;
      const { page, input, document } = view;
      // Only these three parts of the load state are passed on; the rest stays with the view.
      const { step, everLoaded, error } = view.load;
      // The input is copied, and popups and dialogs are given as numbers, so these do not change
      // after the answer is made. isAttached is the view's own record, while isInWindow looks in
      // the window's list, so the two can be compared; without a window the latter is false. For
      // requestHandlers, null means that the service has no mux, which differs from one with an
      // empty list of names.
      return {
        id,
        pageId: page.id,
        url: page.url,
        userAgent: page.userAgent,
        zoom: page.zoom,
        settings: page.settings,
        storagePath: page.session.storagePath,
        bounds: view.view.bounds,
        boundsCalls: view.boundsCalls,
        isVisible: view.view.isVisible,
        isAttached: view.isAttached,
        isInWindow: liveWindow(stage)?.views.includes(view.view) === true,
        isThrottled: view.isThrottled,
        htmlFullscreen: stage.fullscreenPage === page,
        load: { step, everLoaded, error },
        offHost: document.offHost,
        automation: view.automation,
        input: { ...input },
        lastUse: { at: view.lastUse.at(), cause: view.lastUse.cause() },
        violationAt: view.violationAt,
        retries: view.retries.pending(),
        popups: view.popups.size,
        dialogs: view.pageDialogSenders.size,
        dialogPendingUntil: view.dialogPendingUntil,
        sleepAttempt: view.sleepAttempt?.phase ?? null,
        sleepBlockedUntil: sleepAttempts.blockedUntil(view),
        pageVisibility: deps.pageVisibility.of(id),
        leases: leases.count(id, now()),
        awakeReasons: awakeHolds.reasons(id),
        liveHolds: watchers.count(id),
        isRemoteControlled: remote.isControlled(id),
        features: hooks.sessionState(partitionOf(id)),
        requestHandlers: sessions.muxFor(id)?.handlerNames() ?? null,
      };
    },
  });
}
