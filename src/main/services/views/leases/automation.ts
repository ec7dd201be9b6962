// Lends service pages to automation. A lease keeps a page awake and ready; only the automation hold takes it out of
// the user's hands.
import type { Page } from '../../../../host/api';
import type { CommandGiver } from '../../../../shared/assistant/activity-entry';
import { CoreError } from '../../../../shared/base/core-error';
import { t } from '../../../base/texts/texts';
import type { BackgroundThrottling } from '../focus/background-throttling';
import type { StandIns } from '../focus/stand-ins';
import { createBlock } from '../gates/gate-sources';
import { viewError } from '../life/view-errors';
import type { OpenView } from '../life/view-opening';
import type { ViewWaiters } from '../life/view-waiters';
import type { NotificationClicks } from '../manager/notification-clicks';
import type { PageRecovery } from '../recovery/page-recovery';
import type { HtmlFullscreen } from '../screen/html-fullscreen';
import type { Layout } from '../screen/layout';
import type { RemoteUse } from '../service-use';
import type { ViewEntry, ViewWaiter } from '../service-view';
import type { Sleep } from '../sleep/sleep';
import type { SleepAttempts } from '../sleep/sleep-attempts';
import { isInFront, isShown, liveWindow, livingView, type Stage } from '../stage';
import type { ViewsDeps } from '../views-deps';
import { decideAutomationWait, pollPause } from './automation-wait';
import type { LeaseTable } from './lease-table';

export type AutomationWish = {
  /** The command's type and who gave it, which the UI shows. Nobody is named for the assistant. */
  type: string;
  givenBy?: CommandGiver | undefined;
  /**
   * Ends the wait for the user's pause. Once the page is taken, nothing here listens to it any
   * more.
   */
  signal: AbortSignal;
  /** When the command must be done. */
  deadline: number;
};

export type Automation = ReturnType<typeof createAutomation>;
export type AutomationDeps = {
  application: Pick<ViewsDeps, 'registry' | 'getDefinition' | 'runtime' | 'lang' | 'log' | 'now' | 'timers'>;
  stage: Stage;
  openView: OpenView;
  layout: Pick<Layout, 'applyBounds'>;
  fullscreen: Pick<HtmlFullscreen, 'exit'>;
  throttling: Pick<BackgroundThrottling, 'update'>;
  recovery: Pick<PageRecovery, 'autoReload' | 'retryCrashed'>;
  waiters: ViewWaiters;
  leases: LeaseTable;
  remote: Pick<RemoteUse, 'isControlled'>;
  sleep: Pick<Sleep, 'yieldToTransfer'>;
  sleepAttempts: Pick<SleepAttempts, 'wasClosedForSleep'>;
  standIns: Pick<StandIns, 'noteAstray' | 'noteLoan'>;
  /** The page may hear again what it missed meanwhile. */
  clicks: Pick<NotificationClicks, 'deliverWaiting'>;
};

export const transferBusy = (lang: ViewsDeps['lang']) =>
  new CoreError('transfer_in_progress', t(lang(), 'err.transferBusy'));

export function createAutomation(deps: AutomationDeps) {
  const { application, stage, leases, waiters } = deps;
  const { registry, runtime, lang, log, now, timers } = application;
  /** The commands that hold the page. */
  const holders = new WeakMap<ViewEntry, number>();

  // Returns nothing for a usable service and otherwise throws the first reason that fits: a
  // disabled service is reported as disabled even when the window is gone too.
  function checkUsable(id: string) {
    const service = registry.get(id);
    if (!service) throw viewError('service_not_found', lang());
    if (!service.enabled) throw viewError('service_disabled', lang());
    if (!liveWindow(stage)) throw viewError('not_ready', lang());
    if (!application.getDefinition(service.type)) throw viewError('unknown_type', lang());
    const block = createBlock(stage.gates, id);
    if (block === 'transfer') throw transferBusy(lang);
    if (block === 'owner') throw viewError('service_disabled', lang());
  }

  function waitUntilReady(view: ViewEntry, limitMs: number): Promise<Page> {
    return new Promise((resolve, reject) => {
      // A limit that has run out counts as 0. The timer is still set, so the request below for
      // pages that are ready now is made in any case.
      const cancel = timers.after(Math.max(0, limitMs), () => {
        // Taken out of the set, so that a later success or failure of the view does not reach a
        // request that is over.
        view.waiters.delete(waiter);
        reject(viewError('timeout', lang()));
      });
      const waiter: ViewWaiter = {
        resolve(page) {
          cancel();
          resolve(page);
        },
        reject(error) {
          cancel();
          reject(error);
        },
      };
      view.waiters.add(waiter);
      // Asked right after adding, because a page that is ready already may have no further event
      // that would settle the waiter.
      waiters.resolve(view);
    });
  }

  // Acts on the steps "failed" and "given_up" alone. In any other step, such as a load under way,
  // the request simply waits.
  function repair(view: ViewEntry) {
    if (view.load.step === 'failed') {
      deps.recovery.autoReload(view);
    } else if (view.load.step === 'given_up') {
      log.info('view yang berhenti dimuat ulang untuk otomasi', { id: view.id });
      deps.recovery.retryCrashed(view);
    }
  }

  async function prepare(view: ViewEntry, deadline: number): Promise<Page> {
    view.lastUse.touch('automation');
    deps.throttling.update();
    deps.layout.applyBounds(view); // so that the page lays itself out also while it is hidden
    // Checked before the wait, so a page on a foreign host fails at once and does not use up the
    // limit.
    if (view.document.offHost) throw viewError('off_host', lang());
    if (!waiters.isReadyNow(view)) repair(view);
    // The deadline is a point in monotonic time, so what earlier steps used is already gone: after
    // 300 of 1,000 ms, 700 are left.
    const page = await waitUntilReady(view, deadline - timers.monotonicMs());
    // The wait may have been long, so the last use is moved to the moment when the page is handed
    // over.
    view.lastUse.touch('automation');
    return page;
  }

  async function prepareLeased(id: string, deadline: number, mayTryAgain: boolean): Promise<Page> {
    // Checked again although `ensureReady` has done so, because the second try comes after a wait
    // in which the service may have changed.
    checkUsable(id);
    const view = deps.openView(id);
    if (!view) throw viewError('not_ready', lang());
    try {
      return await prepare(view, deadline);
    } catch (error) {
      // One more try, and just for a view that was put to sleep under the waiting command. The
      // deadline stays the same, so both tries share one limit.
      if (!mayTryAgain || !deps.sleepAttempts.wasClosedForSleep(view)) throw error;
      log.info('view ditidurkan otomatis selagi otomasi menunggu; dibuat lagi untuk perintah itu', { id });
      return prepareLeased(id, deadline, false);
    }
  }

  /** Fails with a `CoreError`, and then without a lease. */
  async function ensureReady(id: string, limitMs: number): Promise<Page> {
    const deadline = timers.monotonicMs() + Math.max(0, limitMs);
    // Before the lease, so that an unusable service throws without anything to give back.
    checkUsable(id);
    // Taken before the view is opened and held across both tries. From here on a failure has to
    // pass through the `catch` below, or the lease would stay.
    leases.acquire(id, now());
    try {
      return await prepareLeased(id, deadline, true);
    } catch (error) {
      releaseLease(id);
      throw error;
    }
  }

  // Whoever calls `ensureReady` directly must call this once for each page they got; `withLease`
  // does it for its callers.
  function releaseLease(id: string) {
    if (leases.release(id)) livingView(stage, id)?.lastUse.touch('automation');
    deps.sleep.yieldToTransfer(id);
    deps.throttling.update();
  }

  async function waitForPause(view: ViewEntry, { signal, deadline }: AutomationWish) {
    const startedAt = now();
    for (;;) {
      // `pollPause` does not fail on an abort but just ends early, so the abort is noticed here,
      // in the next round. A reason that is no `Error` is replaced by one.
      if (signal.aborted) throw signal.reason instanceof Error ? signal.reason : new Error('dibatalkan');
      // The view can be closed between two polls. Without this check the command would take hold
      // of a view that is going away.
      if (view.isClosing) throw viewError('removed', lang());
      const verdict = decideAutomationWait({
        now: now(),
        startedAt,
        deadline,
        isShown: isShown(stage, view),
        isWindowFocused: isInFront(stage.window),
        lastGestureAt: view.input.gestureAt,
        lastRemoteInputAt: deps.remote.isControlled(view.id) ? view.input.remoteAt : null,
      });
      if (verdict.action === 'take') break;
      await pollPause(timers, verdict.pollMs, signal);
    }
    const waitedMs = now() - startedAt;
    // A wait of a single poll is not worth a line.
    if (waitedMs > 250) log.info('otomasi menunggu pengguna selesai memakai layanan', { id: view.id, waitedMs });
  }

  function setAutomation(view: ViewEntry, automation: ViewEntry['automation']) {
    stage.inOneGo(() => {
      stage.changeView(view, { automation });
      runtime.patch(view.id, { aiBusy: automation });
    });
  }

  function take(view: ViewEntry, { type, givenBy }: AutomationWish) {
    // Several commands may hold one page. The first sets the mark and the others are just counted,
    // so `aiBusy` keeps the type and start of the first, even after that one has given the page
    // back.
    const count = (holders.get(view) ?? 0) + 1;
    holders.set(view, count);
    if (count > 1) return;
    deps.fullscreen.exit(view.id, 'ai_busy');
    deps.standIns.noteLoan(view.id);
    // For any other origin this is false, and spreading false adds no fields.
    const fromWeb = givenBy?.origin === 'web' && { origin: givenBy.origin, actorId: givenBy.actorId ?? null };
    setAutomation(view, { type, since: new Date(now()).toISOString(), ...fromWeb });
  }

  function giveBack(view: ViewEntry, isAstray: boolean) {
    // Noted even while other commands still hold the page, since the one that led it astray may
    // not be the last to let go.
    if (isAstray) deps.standIns.noteAstray(view.id);
    const count = Math.max(0, (holders.get(view) ?? 0) - 1);
    holders.set(view, count);
    // With two holders the first release leaves 1, and the page stays with automation. A closing
    // view gets no new state and no clicks.
    if (count > 0 || view.isClosing) return;
    setAutomation(view, null);
    // After the mark is cleared, because clicks are held back for as long as automation has the
    // page.
    deps.clicks.deliverWaiting(view);
  }

  return Object.freeze({
    ensureReady,
    releaseLease,
    /** Runs the work with the service's page, which stays awake for so long. */
    async withLease<T>(id: string, limitMs: number, work: (page: Page) => T | Promise<T>): Promise<T> {
      // Outside the `try`: when this fails, it has already given its lease back, and the `finally`
      // would release a second one.
      const page = await ensureReady(id, limitMs);
      try {
        // The `await` matters: without it the lease would end as soon as the work returned its
        // promise, while it still uses the page.
        return await work(page);
      } finally {
        releaseLease(id);
      }
    },
    /**
     * Hides the page from the user once nobody is typing in it. The answer gives it back; it works once. `isAstray`: the
     * page does not show again what they had open there.
     */
    async acquireAutomation(id: string, wish: AutomationWish): Promise<(isAstray?: boolean) => void> {
      // Neither opens a view nor takes a lease. A service that is asleep stays so, and the caller
      // gets an answer that does nothing.
      const view = livingView(stage, id);
      if (!view) return () => {};
      await waitForPause(view, wish);
      // Reached only when the wait ended well, so an aborted command has counted nothing and owes
      // nothing.
      take(view, wish);
      let isReleased = false;
      return (isAstray = false) => {
        // Each answer has its own flag. A repeated call would otherwise lower the count for
        // another command that still holds the page.
        if (isReleased) return;
        isReleased = true;
        giveBack(view, isAstray);
      };
    },
    /** The page of a service that is awake. */
    pageOf(id: string): Page | null {
      const page = livingView(stage, id)?.page;
      return page && !page.isDestroyed ? page : null;
    },
  });
}
