// Notices when somebody calls in a service, or when the user is in a call there: from the notifications, media, titles
// and windows of its pages. One timer serves all services, and none runs while nothing hints at a call.
import type { ServiceMediaMessage, ServiceNotificationMessage } from '../../../shared/services/page-message-schemas';
import type { ServiceInstance } from '../../../shared/services/service';
import type { CancelTimer } from '../../base/timing/timers';
import { getDefinition } from '../../services/catalog/catalog';
import type { CallServiceDeps } from './call-service-deps';
import { callerInDialog, matchCallNotification } from './evidence/call-phrases';
import { titleSuggestsRinging } from './evidence/call-windows';
import { runDomProbe } from './evidence/dialog-probe';
import { domSelectorsFor } from './evidence/dialog-selectors';
import { createDialogSearch } from './pages/dialog-search';
import { createWatchedPages, type WatchablePage } from './pages/watched-pages';
import { createRingNotices } from './reports/ring-notices';
import { defaultCallId } from './signals/call-id';
import type { Call, CallChange } from './signals/call-machine';
import { CallSignalAggregator } from './signals/call-signals';

/** A notification that waits for an answer and offers so many is a call, whatever it says. */
const MIN_CALL_BUTTONS = 2;

/**
 * Detection gets its surroundings as functions and asks for them at the moment of use, so a
 * changed wish or page needs no rebuild. `onChange` carries no data: whoever hears it reads
 * `calls()` again.
 */
export type CallDetectionDeps = Pick<CallServiceDeps, 'registry' | 'runtime' | 'now' | 'timers' | 'log'> & {
  pageOf: CallServiceDeps['views']['pageOf'];
  /** The answer ends it. */
  holdAwake(serviceId: string): () => void;
  keepsAwake(): boolean;
  onChange(): void;
  /** The call rings, and its page tells nobody. */
  onUntoldRing(serviceId: string, call: Call): void;
};

/**
 * What is remembered of one service between signals. It exists from the first hint of a call until
 * the service is removed or detection is turned off, and its identity matters: `lookForDialog`
 * compares it after waiting.
 */
type Followed = {
  readonly id: string;
  readonly signals: CallSignalAggregator;
  readonly notices: ReturnType<typeof createRingNotices>;
  /** Null for a service whose page is never searched. */
  readonly search: ReturnType<typeof createDialogSearch> | null;
  /** When the state of each call began: the time of day is read once, so that it never jumps. */
  readonly sinceWall: Map<string, { stateSince: number; wall: number }>;
  hasRingingTitle: boolean;
  /**
   * Set while the page is held awake. Calling it ends the hold, so it must be called before the
   * entry is dropped.
   */
  letSleep: (() => void) | null;
};

export function createCallDetection(deps: CallDetectionDeps) {
  const { registry, runtime, pageOf, holdAwake, keepsAwake, now, timers, log } = deps;
  const followed = new Map<string, Followed>();
  let isOn = false;
  let cancelTimer: CancelTimer = () => {};

  // An unknown type has no definition and counts as unable to call.
  const isCallable = ({ type }: ServiceInstance) => getDefinition(type)?.permissions.includes('media') === true;
  const pages = createWatchedPages({
    callableType(id) {
      const service = registry.get(id);
      return service && isCallable(service) ? service.type : null;
    },
    onChange: hearPages,
    onPageLost(id) {
      const service = followed.get(id);
      // Signals that came from the page end with it, but the entry stays: calls may still need
      // time to run out, which `planNext` provides for.
      if (service) feed(service, (signals, t) => signals.resetPageSources(t));
    },
  });

  // Gives the existing entry or makes one, so callers need not ask first. Callers check beforehand
  // that there is something to follow, which keeps idle services out of the timer's work.
  function follow({ id, type }: ServiceInstance): Followed {
    const known = followed.get(id);
    if (known) return known;
    const selectors = domSelectorsFor(type);
    const service: Followed = {
      id,
      signals: new CallSignalAggregator(defaultCallId),
      notices: createRingNotices(),
      search:
        selectors &&
        createDialogSearch(async () => {
          // The page is asked for at each look, as a service may have slept or got another page
          // since; without one the look finds nothing.
          const page = pageOf(id);
          return page && runDomProbe(page, selectors, timers);
        }),
      sinceWall: new Map(),
      hasRingingTitle: false,
      letSleep: null,
    };
    followed.set(id, service);
    return service;
  }

  function forget(service: Followed) {
    service.letSleep?.();
    followed.delete(service.id);
  }

  // The way in for every signal that comes from outside the timer. One reading of the clock serves
  // both the signal and its consequences, and the timer is planned afresh because a signal may
  // bring a nearer deadline or remove one.
  function feed(service: Followed, act: (signals: CallSignalAggregator, t: number) => CallChange[]) {
    const t = timers.monotonicMs();
    settle(service, act(service.signals, t), t);
    planNext();
  }

  function settle(service: Followed, changes: readonly CallChange[], t: number) {
    const { id, signals, notices, sinceWall } = service;
    // Comes before the early return, because a connection that is no call changes the hold without
    // changing any call.
    updateHold(service);
    if (changes.length === 0) return;
    for (const { call, state, kind, direction, endedReason } of changes) {
      log.info('panggilan berubah', { id, call, state, kind, direction, reason: endedReason }); // never who calls
    }
    notices.follow(changes, t, signals.isNotificationRinging);
    for (const { id: call, stateSince } of signals.calls) {
      // The same state start means the same state, so its time of day is left alone even if the
      // system clock has been set since.
      if (sinceWall.get(call)?.stateSince === stateSince) continue;
      // Turns a monotonic start into a time of day. With `t` 5000, `stateSince` 3000 and a clock
      // of 1800000005000, the state began 2000 ms ago, at 1800000003000. A start after `t` counts
      // as now.
      sinceWall.set(call, { stateSince, wall: Math.round(now() - Math.max(0, t - stateSince)) });
    }
    // Calls that are gone lose their entry, or the map would grow with each call.
    for (const call of sinceWall.keys()) if (!signals.calls.some((kept) => kept.id === call)) sinceWall.delete(call);
    deps.onChange();
  }

  function updateHold(service: Followed) {
    // A connection alone is enough, as when somebody listens without sending; the wish of the user
    // can still refuse it.
    const isWanted = (service.signals.busy || pages.levels(service.id).isConnected) && keepsAwake();
    // `??=` takes one hold at most, however often this runs, so that a single release is enough.
    if (isWanted) service.letSleep ??= holdAwake(service.id);
    else {
      service.letSleep?.();
      service.letSleep = null;
    }
  }

  // The nearest moment at which this service needs the timer, or Infinity when it needs none.
  // Dialog searches count just while the signals are suspicious, so a settled call causes no
  // looking.
  function nextAt({ signals, notices, search }: Followed): number {
    const searchAt = signals.suspicious ? search?.nextAt() : null;
    return Math.min(signals.nextDeadline() ?? Infinity, notices.nextAt(), searchAt ?? Infinity);
  }

  function planNext() {
    cancelTimer();
    const at = Math.min(...[...followed.values()].map(nextAt));
    // With no service followed the minimum is Infinity and nothing is planned. Rounding up keeps
    // the timer from firing early: due at 1500.2 and now 1000 gives 501 ms, not 500. A moment
    // already past gives 0.
    if (at !== Infinity) cancelTimer = timers.after(Math.max(0, Math.ceil(at - timers.monotonicMs())), tick);
  }

  function tick() {
    const t = timers.monotonicMs();
    try {
      // A copy, since what is called from here may forget services during the loop.
      for (const service of [...followed.values()]) {
        const { signals, notices, search } = service;
        settle(service, signals.advance(t), t);
        for (const n of notices.takeDue(t)) {
          // The notice became due by number, but its call may have been answered or have ended
          // since, also in the `advance` just above.
          const call = signals.calls.find((kept) => kept.n === n);
          if (call?.state === 'ringing') deps.onUntoldRing(service.id, call);
        }
        const searchAt = signals.suspicious ? search?.nextAt() : null;
        // Not awaited, so a slow page delays neither the other services nor the next planning. A
        // non-null `searchAt` proves that `search` exists, which `lookForDialog` relies on.
        if (searchAt != null && searchAt <= t) void lookForDialog(service, t);
      }
    } catch (err) {
      log.error('kesalahan tak terduga di modul panggilan', { err });
    }
    // Stands outside the `try`, so an error in one tick does not end the timer for good.
    planNext();
  }

  async function lookForDialog(service: Followed, t: number) {
    const dialog = await service.search!.look(t);
    const owner = registry.get(service.id);
    // Much can happen during the look. The service may be gone, or detection turned off and on
    // again, which leaves a new entry under the same id; a result for the old entry is dropped.
    if (!owner || followed.get(service.id) !== service) return;
    // No answer from the page is not the same as no dialog: the signals stay as they are and just
    // the timer is renewed.
    if (!dialog) return planNext();
    const { ringing, kind, caller } = dialog;
    feed(service, (signals, at) => signals.setDom(at, ringing, { kind, caller: callerInDialog(caller, owner) }));
  }

  function hearPages(id: string) {
    const owner = isOn && registry.get(id);
    if (!owner) return;
    const levels = pages.levels(id);
    // A service is first followed when some level is true. Once followed it must hear the false
    // ones too, because they are what ends a call.
    if (!followed.has(id) && !Object.values(levels).includes(true)) return;
    feed(follow(owner), (signals, t) => [
      ...signals.setMedia(t, levels),
      ...signals.setAudible(t, levels.audible),
      ...signals.setPopupCall(t, levels.hasCallPopup),
    ]);
  }

  // Any page other than the service's current main one counts as a popup.
  const isPopup = (id: string, page: WatchablePage) => pageOf(id) !== page;

  return Object.freeze({
    watchPage: (id: string, page: WatchablePage, isOpenedByPage: boolean) => pages.watch(id, page, isOpenedByPage),

    handleServiceMedia(id: string, page: WatchablePage, message: ServiceMediaMessage) {
      pages.report(id, page, isPopup(id, page), message);
    },

    /** Whether it tells of a call that comes in. */
    observeNotification(id: string, notification: ServiceNotificationMessage): boolean {
      const owner = isOn && registry.get(id);
      if (!owner) return false;
      const { class: found, ...info } = matchCallNotification(owner.type, notification, owner.name);
      // Catches calls whose words are not recognised: a notification that stays until answered and
      // has two buttons will do, one button will not. A missing count is taken as 0.
      const asksForAnswer =
        notification.requireInteraction === true &&
        (notification.actions ?? 0) >= MIN_CALL_BUTTONS &&
        isCallable(owner);
      if (found === 'none' && !asksForAnswer) return false;
      const service = follow(owner);
      // Noted before the signal is fed, because `settle` hands the new call to the same notices,
      // which must already know that the page has told of it.
      service.notices.toldByPage(timers.monotonicMs());
      feed(service, (signals, t) =>
        found === 'missed' ? signals.notifMissed(t, info) : signals.notifIncoming(t, notification.id, info),
      );
      // A missed call has been fed to the signals as well, yet it is not one that comes in.
      return found !== 'missed';
    },

    observeNotificationClose(id: string, notificationId: string) {
      // Closing a notification never starts to follow a service; if none is followed, there is
      // nothing to end.
      const service = followed.get(id);
      if (service) feed(service, (signals, t) => signals.notifClosed(t, notificationId));
    },

    readTitles() {
      if (!isOn) return;
      for (const owner of registry.list()) {
        const isRinging = isCallable(owner) && titleSuggestsRinging(owner.type, runtime.get(owner.id)?.title);
        // Just a change of the title's meaning is fed. A service not yet followed counts as not
        // ringing, so ordinary titles create no entry.
        if (isRinging === (followed.get(owner.id)?.hasRingingTitle ?? false)) continue;
        const service = follow(owner);
        service.hasRingingTitle = isRinging;
        feed(service, (signals, t) => signals.setTitleRinging(t, isRinging));
      }
    },

    /** Off, it only goes on noting what the pages capture. */
    turn(on: boolean) {
      if (isOn === on) return;
      isOn = on;
      log.info(on ? 'deteksi panggilan dinyalakan' : 'deteksi panggilan dimatikan');
      // The watched pages kept their levels while detection was off, so hearing each again finds a
      // call that began meanwhile. `isOn` must be set by then, or `hearPages` would ignore them.
      if (on) for (const id of pages.watchedServices()) hearPages(id);
      else for (const service of [...followed.values()]) forget(service);
      planNext();
    },
    updateHolds() {
      for (const service of followed.values()) updateHold(service);
    },
    /** Removed services are forgotten with all their calls. */
    dropUnknown() {
      // Watched pages and followed services are separate sets: a page may be watched without any
      // hint of a call, so both are swept.
      for (const id of pages.watchedServices()) if (!registry.get(id)) pages.forget(id);
      for (const service of [...followed.values()]) if (!registry.get(service.id)) forget(service);
      planNext();
    },

    // Falls back to the present for a call whose start has not been noted yet.
    calls: () =>
      [...followed.values()].flatMap(({ id, signals, sinceWall }) =>
        signals.calls.map((call) => ({ serviceId: id, call, since: sinceWall.get(call.id)?.wall ?? now() })),
      ),
    isCapturing: pages.isCapturing,

    stop() {
      // Goes first, so a late report from a page starts nothing. A look still under way finds its
      // entry gone and plans no timer.
      isOn = false;
      for (const service of [...followed.values()]) forget(service);
      pages.stop();
      cancelTimer();
    },
  });
}
