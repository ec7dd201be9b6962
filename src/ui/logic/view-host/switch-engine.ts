// Takes the user from one service to another without a blank moment. A picture of the old page stays while the core
// brings up the new one out of sight; once that has painted, one picture fades into the other and the live page takes
// the place of its picture. Every wait is bounded, and after each one the engine checks that its switch still runs.
import { createEvent, type Listener, type Unsubscribe } from '../../../shared/base/event';
import { canShowServicePage } from '../../state/store/selectors';
import { createUiStore } from '../../state/store/ui-store';
import {
  isSwitchGated,
  planSwitch,
  type Readiness,
  resolveReadiness,
  type SwitchFacts,
  type SwitchMotion,
  type SwitchPlan,
} from './switch-plan';
import { IDLE_SWITCH, type SwitchTiming, type SwitchView } from './switch-view';

type Timer = ReturnType<typeof setTimeout>;

export type SwitchHost = {
  timing: SwitchTiming;
  facts: () => SwitchFacts;
  /** Tells of every change of the facts. */
  subscribe: (listener: () => void) => Unsubscribe;
  motion: () => SwitchMotion;
  modality: () => 'keyboard' | 'pointer' | null;
  lastSnapshot: (id: string | null) => string | null;
  snapshotToken: () => number;
  remember: (id: string, picture: string, token: number) => void;
  forget: (ids: string[]) => void;
  /** A picture of the page that is shown. */
  snapshot: () => Promise<string | null>;
  /** A picture of the page that the core holds back; null while it has painted nothing. */
  targetSnapshot: () => Promise<string | null>;
  decode: (picture: string) => Promise<void>;
  /** Settles once the page's last change is on screen. */
  painted: () => Promise<void>;
  /** Opens the service in the core, which holds its page back until `done`. */
  activate: (id: string) => Promise<unknown>;
  done: (reason?: 'cap') => void;
  /** Opens the service at once. */
  instant: (id: string) => Promise<void>;
  /** The person goes there, though its page is still to come. */
  setActive: (id: string) => void;
  revert: () => void;
  failed: (error: unknown) => void;
  reveal: () => void;
  dropPlain: () => void;
  now: () => number;
  setTimer: (run: () => void, ms: number) => Timer;
  clearTimer: (timer: Timer) => void;
};

type TimerName = 'main' | 'cap' | 'card' | 'slow' | 'probe' | 'ready';
const TARGET_TIMERS: readonly TimerName[] = ['cap', 'card', 'slow', 'probe', 'ready'];

/** Beyond what is shown. */
type Run = {
  view: SwitchView & { from: string; to: string };
  readonly startedAt: number;
  readonly endFollowing: Unsubscribe;
  readonly timers: Map<TimerName, Timer>;
  /** What the core has been asked to open and has not answered yet. It tells of the new active service before that. */
  readonly opening: Set<{ id: string }>;
  hasSwitched: boolean;
  /** The way out is over, and only the new picture is waited for. */
  hasLeft: boolean;
  /** The target has painted. */
  isReady: boolean;
  /** The target had to load. */
  isCold: boolean;
  isAwaitingFresh: boolean;
  freshSrc: string | null;
  isFreshPending: boolean;
  isAwaitingOverlay: boolean;
};

export type SwitchEngine = {
  /** Whether `go` would animate; otherwise the caller opens the service itself. */
  wants: (id: string) => boolean;
  go: (id: string) => Promise<void>;
  /** "abort" when nothing of the services may be seen any more, "replaced" when another activation takes over. */
  cancel: (reason: 'abort' | 'replaced') => void;
  /** The user does not want to wait for the animation. */
  finishNow: () => void;
  /** The user had the loading target reloaded. */
  reloaded: () => void;
  target: () => string | null;
  getView: () => SwitchView;
  subscribe: (listener: Listener<SwitchView>) => Unsubscribe;
  dispose: () => void;
};

export function createSwitchEngine(host: SwitchHost): SwitchEngine {
  const { timing } = host;
  const changed = createEvent<SwitchView>((error) => console.error('[switch] pendengar gagal', error));
  let run: Run | null = null;
  let view = IDLE_SWITCH;
  let lastSeq = 0;
  let isRetargeting = false;

  function publish(next: SwitchView) {
    const isSame = (Object.keys(next) as Array<keyof SwitchView>).every((key) => next[key] === view[key]);
    if (isSame) return;
    view = next;
    changed.emit(next);
  }

  function show(current: Run, patch: Partial<Run['view']>) {
    current.view = Object.freeze({ ...current.view, ...patch });
    publish(current.view);
  }

  /** Null when the work fails or takes too long. */
  function within<T>(work: Promise<T>, ms: number): Promise<T | null> {
    return new Promise((resolve) => {
      const timer = host.setTimer(() => resolve(null), ms);
      work.then(resolve, () => resolve(null)).finally(() => host.clearTimer(timer));
    });
  }

  const decodeAhead = (picture: string | null) => void (picture && host.decode(picture).catch(() => {}));

  function stopTimers({ timers }: Run, names: Iterable<TimerName> = [...timers.keys()]) {
    for (const name of names) {
      const timer = timers.get(name);
      if (timer !== undefined) host.clearTimer(timer);
      timers.delete(name);
    }
  }

  function startTimer(current: Run, name: TimerName, ms: number, act: () => void) {
    stopTimers(current, [name]);
    const fire = () => {
      current.timers.delete(name);
      act();
    };
    current.timers.set(name, host.setTimer(fire, ms));
  }

  function clear() {
    if (!run) return;
    const ended = run;
    run = null;
    stopTimers(ended);
    ended.endFollowing();
    publish(IDLE_SWITCH);
  }

  // Ways to end early

  async function fallBack({ view: { from, to } }: Run) {
    clear();
    if (to === from) host.done();
    else await host.instant(to);
  }

  /** "gate": nothing of the services may be seen now. "state": one of the two pages cannot be shown any more. */
  function giveUp({ hasSwitched, view: { from, to } }: Run, reason: 'gate' | 'state') {
    clear();
    if (!hasSwitched && reason === 'state' && to !== from) return void host.instant(to);
    if (!hasSwitched) host.revert();
    host.done();
  }

  // The phases

  function begin({ from, to, motion, readiness, overlayPicture, toSrc }: SwitchPlan): Run {
    const kind = host.modality() === 'keyboard' ? 'keyboard' : 'pointer';
    const fullEnterMs = kind === 'keyboard' ? timing.kbEnterMs : timing.enterMs;
    const enterMs = { full: fullEnterMs, lite: timing.enterMs, reduced: timing.reducedEnterMs }[motion];
    const current: Run = {
      view: {
        ...IDLE_SWITCH,
        phase: 'prepare',
        seq: ++lastSeq,
        targetSeq: 1,
        from,
        to,
        fromSrc: overlayPicture?.src ?? null,
        toSrc,
        startBlurred: overlayPicture?.isBlurred ?? false,
        motion,
        kind,
        leaveMs: kind === 'keyboard' ? timing.kbLeaveMs : timing.leaveMs,
        enterMs,
      },
      startedAt: host.now(),
      endFollowing: host.subscribe(onFactsChange),
      timers: new Map(),
      opening: new Set(),
      hasSwitched: false,
      hasLeft: false,
      isReady: false,
      isCold: readiness !== 'ready',
      isAwaitingFresh: false,
      freshSrc: null,
      isFreshPending: false,
      isAwaitingOverlay: false,
    };
    run = current;
    host.setActive(to);
    publish(current.view);
    decodeAhead(toSrc);
    return current;
  }

  /** Puts a picture of the old page on screen. Answers false when the switch has ended meanwhile. */
  async function prepare(current: Run): Promise<boolean> {
    const token = host.snapshotToken();
    const waitMs = current.view.kind === 'keyboard' ? timing.kbSnapshotWaitMs : timing.snapshotWaitMs;
    const picture = await within(host.snapshot(), waitMs);
    if (run !== current) return false;
    if (picture) {
      await within(host.decode(picture), timing.paintWaitMs);
      if (run !== current) return false;
      show(current, { fromSrc: picture });
      const isPainted = await within(
        host.painted().then(() => true),
        timing.paintWaitMs,
      );
      if (run !== current) return false;
      if (isPainted) {
        host.remember(current.view.from, picture, token);
        return true;
      }
    }
    await fallBack(current);
    return false;
  }

  function leave(current: Run) {
    const { to, motion, startBlurred, leaveMs: fullMs } = current.view;
    const overBudgetMs = Math.max(0, host.now() - current.startedAt - timing.prepareBudgetMs);
    const leaveMs = Math.max(Math.min(timing.leaveMinMs, fullMs), fullMs - overBudgetMs);
    show(current, { phase: 'leave', leaveMs });
    current.hasSwitched = true;
    host.forget([to]); // it is about to change
    void activate(current, to);
    current.isCold = resolveReadiness(host.facts(), to) !== 'ready';
    if (motion === 'full' && !current.isCold) void takeFresh(current, 'warm');
    startTargetTimers(current);

    if (motion !== 'full' || startBlurred) afterLeave(current);
    else startTimer(current, 'main', leaveMs, () => afterLeave(current));
  }

  function afterLeave(current: Run) {
    if (run !== current) return;
    current.hasLeft = true;
    const readiness = resolveReadiness(host.facts(), current.view.to);
    if (readiness === null) giveUp(current, 'state');
    else if (readiness === 'ready') markReady(current, current.isCold);
    else if (current.view.motion === 'full') show(current, { phase: 'wait' });
    else settle(current);
  }

  /** The target can be shown. One that had to load needs a fresh picture; for another the last one will do. */
  function markReady(current: Run, hadToLoad: boolean) {
    const { phase, card } = current.view;
    if (run !== current || current.isReady || phase === 'enter' || phase === 'settle') return;
    current.isReady = true;
    stopTimers(current, ['slow', 'probe']);
    if (card === 'hidden') stopTimers(current, ['card']);
    if (card === 'shown') hideCard(current);

    const endWait = () => {
      current.isAwaitingFresh = current.freshSrc !== null;
      tryEnter(current);
    };
    if (hadToLoad) {
      current.isAwaitingFresh = true;
      if (current.freshSrc === null || current.isFreshPending) {
        current.freshSrc = null;
        void takeFresh(current, 'ready');
        startTimer(current, 'ready', timing.targetSnapWaitMs, endWait);
      }
    } else {
      current.isAwaitingFresh = current.freshSrc !== null || current.isFreshPending;
      if (current.isFreshPending) startTimer(current, 'ready', timing.warmSnapGraceMs, endWait);
    }
    tryEnter(current);
  }

  function hideCard(current: Run) {
    show(current, { card: 'leaving', slow: false });
    startTimer(current, 'card', timing.spinnerOutMs, () => tryEnter(current));
  }

  function tryEnter(current: Run) {
    const { phase, card } = current.view;
    if (run !== current || !current.isReady || phase === 'enter' || phase === 'settle') return;
    if (card === 'leaving' && current.timers.has('card')) return;
    if (current.isAwaitingFresh && current.isFreshPending) return;
    enter(current, (current.isAwaitingFresh && current.freshSrc) || current.view.toSrc);
  }

  function enter(current: Run, toSrc: string | null) {
    if (toSrc === null) return settle(current);
    stopTimers(current, ['main', 'card', 'slow', 'probe', 'ready']);
    show(current, { phase: 'enter', toSrc, card: 'hidden', slow: false });
    startTimer(current, 'main', current.view.enterMs, () => settle(current));
  }

  /** Lets the live page take the place of its picture. */
  function settle(current: Run, reason?: 'cap') {
    if (run !== current || current.view.phase === 'settle') return;
    stopTimers(current);
    show(current, { phase: 'settle', card: 'hidden', slow: false });
    host.done(reason);
    startTimer(current, 'main', timing.settleMs, () => {
      if (host.facts().overlay.open) awaitOverlay(current);
      else clear();
    });
  }

  /** A menu or dialog keeps the live page hidden, so its picture must stay until that has closed. */
  function awaitOverlay(current: Run) {
    current.isAwaitingOverlay = true;
    if (current.view.toSrc === null) {
      if (current.freshSrc !== null) show(current, { toSrc: current.freshSrc });
      else if (current.view.motion === 'full') void takeFresh(current, 'cover');
    }
    startTimer(current, 'main', timing.overlayWaitMaxMs, clear);
  }

  function startTargetTimers(current: Run) {
    const isWaiting = () => !current.isReady && current.view.phase === 'wait';
    const isOnTheWay = () => current.view.phase === 'leave' || current.view.phase === 'wait';
    startTimer(current, 'cap', timing.hardCapMs, () => {
      if (isOnTheWay()) settle(current, 'cap');
    });
    if (current.view.motion !== 'full') return;

    if (current.view.card === 'hidden') {
      startTimer(current, 'card', timing.spinnerDelayMs, () => {
        if (!current.isReady && isOnTheWay()) show(current, { card: 'shown' });
      });
    }
    startTimer(current, 'slow', timing.slowMs, () => {
      if (!isWaiting()) return;
      stopTimers(current, ['card']);
      show(current, { slow: true, card: 'shown' });
    });
    startTimer(current, 'probe', timing.paintProbeAfterMs, function probe() {
      if (!isWaiting()) return;
      void takeFresh(current, 'probe');
      startTimer(current, 'probe', timing.paintProbeEveryMs, probe);
    });
  }

  /** Asks for a picture of the page that the core holds back. */
  async function takeFresh(current: Run, purpose: 'warm' | 'ready' | 'probe' | 'cover') {
    if (current.isFreshPending) return;
    const { targetSeq } = current.view;
    current.isFreshPending = true;
    const picture = await within(host.targetSnapshot(), timing.targetSnapWaitMs);
    if (run !== current || current.view.targetSeq !== targetSeq) return;
    current.isFreshPending = false;
    if (picture !== null) {
      current.freshSrc = picture;
      decodeAhead(picture);
    }

    const { phase, toSrc } = current.view;
    if (phase === 'settle') {
      // Without a picture the area stays empty: the old page's would pass for the new one's.
      if (current.isAwaitingOverlay && toSrc === null) show(current, picture ? { toSrc: picture } : { fromSrc: null });
      return;
    }
    if (purpose === 'probe') {
      if (picture !== null && phase === 'wait') markReady(current, true);
      else if (picture === null && current.isReady && current.isAwaitingFresh) void takeFresh(current, 'ready');
    }
    tryEnter(current);
  }

  async function activate(current: Run, id: string) {
    const isWanted = () => run === current && current.view.to === id;
    const request = { id };
    current.opening.add(request);
    try {
      await host.activate(id);
    } catch (error) {
      if (!isWanted()) return;
      clear();
      host.done();
      host.failed(error);
      return;
    } finally {
      current.opening.delete(request);
    }
    if (isWanted()) host.reveal();
  }

  // Changes on the way

  async function retarget(current: Run, id: string) {
    const { from, to, fromSrc, phase, motion, card, toSrc, targetSeq } = current.view;
    if (id === to) return;
    const facts = host.facts();
    const readiness = isSwitchGated(facts) ? null : resolveReadiness(facts, id);
    const picture = readiness === 'ready' ? (id === from ? fromSrc : host.lastSnapshot(id)) : null;
    if (readiness === null || (motion !== 'full' && picture === null)) {
      clear();
      return host.instant(id);
    }

    const isReplacing = phase === 'enter' && toSrc !== null && picture !== null;
    Object.assign(current, {
      isReady: false,
      isCold: readiness !== 'ready',
      isAwaitingFresh: false,
      freshSrc: null,
      isFreshPending: false,
    });
    stopTimers(current, TARGET_TIMERS);
    show(current, {
      to: id,
      toSrc: picture,
      targetSeq: targetSeq + 1,
      prevToSrc: isReplacing ? toSrc : null,
      prevTargetSeq: isReplacing ? targetSeq : 0,
      slow: false,
      card: card === 'leaving' ? 'hidden' : card,
    });
    host.setActive(id);
    decodeAhead(picture);
    if (phase !== 'prepare') redirect(current, id, readiness);
  }

  function redirect(current: Run, id: string, readiness: Readiness) {
    void activate(current, id);
    if (current.view.motion === 'full' && readiness === 'ready') void takeFresh(current, 'warm');
    startTargetTimers(current);
    if (current.view.phase === 'leave') {
      // Already out and only waiting for a picture of the target before: nothing else would go on from here.
      if (current.hasLeft) afterLeave(current);
      return;
    }
    stopTimers(current, ['main']);
    if (readiness === 'loading') return show(current, { phase: 'wait' });
    current.isReady = true;
    if (current.view.card === 'shown') hideCard(current);
    else enter(current, current.view.toSrc);
  }

  function onFactsChange() {
    const current = run;
    if (!current || isRetargeting) return;
    const facts = host.facts();
    const { from, to, phase } = current.view;
    if (isSwitchGated(facts)) return giveUp(current, 'gate');

    const { activeId } = facts.app;
    if (activeId !== to) {
      const isOwnEcho =
        [...current.opening].some(({ id }) => id === activeId) || (activeId === from && !current.hasSwitched);
      if (isOwnEcho) return host.setActive(to);
      clear(); // somebody else has opened another service
      if (current.hasSwitched) host.done();
      return;
    }

    const readiness = resolveReadiness(facts, to);
    if (readiness === null || !canShowServicePage(facts.app, from)) return giveUp(current, 'state');
    if (phase === 'wait' && readiness === 'ready') markReady(current, true);
    if (current.isAwaitingOverlay && !facts.overlay.open) {
      current.isAwaitingOverlay = false;
      startTimer(current, 'main', timing.settleMs, clear);
    }
  }

  const plan = (id: string) => planSwitch(host.facts(), id, host.motion(), host.lastSnapshot);
  const isUnderWay = (current: Run | null): current is Run => current !== null && current.view.phase !== 'settle';

  return Object.freeze({
    wants: (id: string) => isUnderWay(run) || plan(id) !== null,

    async go(id: string) {
      if (isUnderWay(run)) {
        isRetargeting = true; // the changes it makes itself are no reason to stop
        try {
          return retarget(run, id);
        } finally {
          isRetargeting = false;
        }
      }
      clear();
      const planned = plan(id);
      if (!planned) return host.instant(id);
      const current = begin(planned);
      if (current.view.fromSrc === null && !(await prepare(current))) return;
      if (current.view.to !== current.view.from) return leave(current);
      clear(); // the user went back to where the switch began
      host.done();
    },

    cancel(reason: 'abort' | 'replaced') {
      if (run && reason === 'abort') giveUp(run, 'gate');
      else clear();
    },

    finishNow() {
      const current = run;
      if (!isUnderWay(current)) return;
      const { phase, to } = current.view;
      const canShow = current.isReady || (phase !== 'wait' && resolveReadiness(host.facts(), to) === 'ready');
      if (!canShow) return;
      host.dropPlain();
      if (phase === 'prepare') void fallBack(current);
      else settle(current);
    },

    reloaded() {
      if (run?.view.phase !== 'wait' || run.isReady) return;
      show(run, { slow: false });
      startTargetTimers(run);
    },

    target: () => run?.view.to ?? null,
    getView: () => view,
    subscribe: changed.on,
    dispose() {
      clear();
      changed.clear();
    },
  });
}

const idleEngine: SwitchEngine = Object.freeze({
  wants: () => false,
  go: async () => {},
  cancel() {},
  finishNow() {},
  reloaded() {},
  target: () => null,
  getView: () => IDLE_SWITCH,
  subscribe: () => () => {},
  dispose() {},
});

let installed = idleEngine;
/** Before the page is wired to the core, every service opens at once. */
export const getSwitchEngine = () => installed;

/** The installed engine's view, for components. */
export const useSwitchView = createUiStore<SwitchView>(IDLE_SWITCH);

export function installSwitchEngine(host: SwitchHost) {
  installed.dispose();
  installed = createSwitchEngine(host);
  useSwitchView.setState(installed.getView(), true);
  installed.subscribe((view) => useSwitchView.setState(view, true));
}
