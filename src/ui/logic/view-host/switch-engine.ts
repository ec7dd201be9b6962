// Takes the user from one service to another without a blank moment. A picture of the old page stays while the core
// brings up the new one out of sight; once that has painted, one picture fades into the other and the live page takes
// the place of its picture. Every wait is bounded. Whatever belongs to a step ends with it: its timers are stopped, and
// an answer that comes later finds another step.
import { createEndings } from '../../../shared/base/endings';
import { createEvent, type Listener, type Unsubscribe } from '../../../shared/base/event';
import { withTimeout } from '../../state/bridge/with-timeout';
import { canShowServicePage } from '../../state/store/selectors';
import type { SwitchHost } from './switch-host';
import { isSwitchGated, planSwitch, resolveReadiness, type SwitchPlan } from './switch-plan';
import { IDLE_SWITCH, type SwitchView, SWITCH_TIMING as timing } from './switch-view';
import { createTargetPicture, type TargetPicture } from './target-picture';

type StepName =
  /** A picture of the old page is being taken; nothing has been asked of the core. */
  | 'prepare'
  /** The old picture goes, while the core brings up the target. */
  | 'leave'
  /** The target has nothing to show yet. */
  | 'wait'
  /** The target is there: its picture may still come, and the loading card go. To the eye it is the step before. */
  | 'arrive'
  /** The new picture comes. */
  | 'enter'
  /** The live page is being put in the place of its picture. */
  | 'settle'
  /** A menu or dialog keeps the live page hidden, so its picture stays until that has closed. */
  | 'cover';
type Step = { readonly name: StepName; readonly timers: ReturnType<typeof createEndings> };

/** What the core brings up. Another choice on the way makes a new one. */
type Target = {
  readonly picture: TargetPicture;
  /** Its page was there before it was chosen, so the last picture of it will do. */
  readonly wasReady: boolean;
  readonly since: number;
};

type Run = {
  view: SwitchView & { from: string; to: string };
  step: Step;
  target: Target;
  readonly startedAt: number;
  readonly endFollowing: Unsubscribe;
  /** What the core has been asked to open and has not answered yet. It tells of the new active service before that. */
  readonly opening: Set<{ id: string }>;
};

export type SwitchEngine = {
  /** Opens the service; at once where a switch cannot be shown. */
  go: (id: string) => Promise<void>;
  /** "abort" when nothing of the services may be seen any more, "replaced" when another activation takes over. */
  cancel: (reason: 'abort' | 'replaced') => void;
  /** The user does not want to wait for the animation. */
  finishNow: () => void;
  /** The user had the loading target reloaded. */
  reloaded: () => void;
  getView: () => SwitchView;
  subscribe: (listener: Listener<SwitchView>) => Unsubscribe;
  dispose: () => void;
};

/** Null when the work fails or takes too long. */
const within = <T>(work: Promise<T>, ms: number): Promise<T | null> => withTimeout(work, ms).catch(() => null);

const newStep = (name: StepName): Step => ({ name, timers: createEndings() });

function later({ timers }: Step, ms: number, act: () => void) {
  const timer = setTimeout(act, ms);
  timers.add(() => clearTimeout(timer));
}

export function createSwitchEngine(host: SwitchHost): SwitchEngine {
  const changed = createEvent<SwitchView>((error) => console.error('[switch] pendengar gagal', error));
  let run: Run | null = null;
  let view = IDLE_SWITCH;
  let lastSeq = 0;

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

  const isStill = (step: Step) => run?.step === step;

  function goTo(current: Run, name: StepName, patch: Partial<Run['view']> = {}): Step {
    current.step.timers.endAll();
    current.step = newStep(name);
    show(current, patch);
    return current.step;
  }

  function clear() {
    if (!run) return;
    const ended = run;
    run = null;
    ended.step.timers.endAll();
    ended.endFollowing();
    publish(IDLE_SWITCH);
  }

  const decodeAhead = (picture: string | null) => void (picture && host.decode(picture).catch(() => {}));

  async function askForTargetPicture() {
    const picture = await within(host.targetSnapshot(), timing.targetSnapWaitMs);
    decodeAhead(picture);
    return picture;
  }

  const newTarget = (id: string): Target => ({
    picture: createTargetPicture(askForTargetPicture),
    wasReady: resolveReadiness(host.facts(), id) === 'ready',
    since: performance.now(),
  });

  // Ways to end early

  async function fallBack({ view: { from, to } }: Run) {
    clear();
    if (to === from) host.done();
    else await host.instant(to);
  }

  /** "gate": nothing of the services may be seen now. "state": one of the two pages cannot be shown any more. */
  function giveUp({ step, view: { from, to } }: Run, reason: 'gate' | 'state') {
    const hasSwitched = step.name !== 'prepare';
    clear();
    if (!hasSwitched && reason === 'state' && to !== from) return void host.instant(to);
    if (!hasSwitched) host.revert();
    host.done();
  }

  // The steps, in their order

  function begin({ from, to, motion, overlayPicture, toSrc }: SwitchPlan): Run {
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
      step: newStep('prepare'),
      target: newTarget(to),
      startedAt: performance.now(),
      endFollowing: host.subscribe(onFactsChange),
      opening: new Set(),
    };
    run = current;
    host.setActive(to);
    publish(current.view);
    decodeAhead(toSrc);
    return current;
  }

  /** Puts a picture of the old page on screen. Answers false when the switch has ended meanwhile. */
  async function prepare(current: Run): Promise<boolean> {
    const { step } = current;
    const token = host.snapshots.token();
    const waitMs = current.view.kind === 'keyboard' ? timing.kbSnapshotWaitMs : timing.snapshotWaitMs;
    const picture = await within(host.snapshot(), waitMs);
    if (!isStill(step)) return false;
    if (picture) {
      await within(host.decode(picture), timing.paintWaitMs);
      if (!isStill(step)) return false;
      show(current, { fromSrc: picture });
      const isPainted = await within(
        host.painted().then(() => true),
        timing.paintWaitMs,
      );
      if (!isStill(step)) return false;
      if (isPainted) {
        host.snapshots.remember(current.view.from, picture, token);
        return true;
      }
    }
    await fallBack(current);
    return false;
  }

  function leave(current: Run) {
    const { to, motion, startBlurred, leaveMs: fullMs } = current.view;
    const overBudgetMs = Math.max(0, performance.now() - current.startedAt - timing.prepareBudgetMs);
    const leaveMs = Math.max(Math.min(timing.leaveMinMs, fullMs), fullMs - overBudgetMs);
    const step = goTo(current, 'leave', { phase: 'leave', leaveMs });
    host.snapshots.forget([to]); // it is about to change
    bringUp(current);
    if (motion !== 'full' || startBlurred) afterLeave(current);
    else later(step, leaveMs, () => afterLeave(current));
  }

  /** Has the core open the target, out of sight. */
  function bringUp(current: Run) {
    const { to, motion } = current.view;
    void activate(current, to);
    current.target = newTarget(to);
    if (motion === 'full' && current.target.wasReady) void current.target.picture.take();
  }

  function afterLeave(current: Run) {
    const { wasReady, picture } = current.target;
    const readiness = resolveReadiness(host.facts(), current.view.to);
    if (readiness === null) giveUp(current, 'state');
    else if (readiness === 'ready' && wasReady) void arrive(current, within(picture.latest(), timing.warmSnapGraceMs));
    else if (readiness === 'ready') arriveLoaded(current);
    else if (current.view.motion === 'full') wait(current, current.target.since);
    else settle(current);
  }

  /** Its times count from `since`. */
  function wait(current: Run, since: number) {
    const step = goTo(current, 'wait', { phase: 'wait', slow: false });
    const at = (ms: number, act: () => void) => later(step, since + ms - performance.now(), act);
    async function probe() {
      later(step, timing.paintProbeEveryMs, probe);
      const picture = await current.target.picture.take();
      if (picture !== null && isStill(step)) void arrive(current, picture);
    }
    if (current.view.card === 'hidden') at(timing.spinnerDelayMs, () => show(current, { card: 'shown' }));
    at(timing.paintProbeAfterMs, probe);
    at(timing.slowMs, () => show(current, { card: 'shown', slow: true }));
    at(timing.hardCapMs, () => settle(current, 'cap'));
  }

  /** Without a fresh picture the last one comes in, if there is any. */
  async function arrive(current: Run, freshPicture: Promise<string | null> | string | null) {
    const hasCard = current.view.card === 'shown';
    const step = goTo(current, 'arrive', hasCard ? { card: 'leaving', slow: false } : {});
    const cardGone = hasCard && new Promise<void>((resolve) => later(step, timing.spinnerOutMs, resolve));
    const [fresh] = await Promise.all([freshPicture, cardGone]);
    if (isStill(step)) enter(current, fresh ?? current.view.toSrc);
  }

  /** A page that had to load looks different from its last picture. */
  const arriveLoaded = (current: Run) =>
    void arrive(current, within(current.target.picture.certain(), timing.targetSnapWaitMs));

  function enter(current: Run, toSrc: string | null) {
    if (toSrc === null) return settle(current);
    const step = goTo(current, 'enter', { phase: 'enter', toSrc, card: 'hidden', slow: false });
    later(step, current.view.enterMs, () => settle(current));
  }

  function settle(current: Run, reason?: 'cap') {
    const step = goTo(current, 'settle', { phase: 'settle', card: 'hidden', slow: false });
    host.done(reason);
    later(step, timing.settleMs, () => (host.facts().overlay.open ? void cover(current) : clear()));
  }

  async function cover(current: Run) {
    const step = goTo(current, 'cover');
    later(step, timing.overlayWaitMaxMs, clear);
    if (current.view.toSrc !== null) return;
    const picture = await current.target.picture.certain();
    // Without a picture the area stays empty: the old page's would pass for the new one's.
    if (isStill(step)) show(current, picture ? { toSrc: picture } : { fromSrc: null });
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
    const picture = readiness === 'ready' ? (id === from ? fromSrc : host.snapshots.get(id)) : null;
    if (readiness === null || (motion !== 'full' && picture === null)) {
      clear();
      return host.instant(id);
    }

    const { name } = current.step;
    const isOut = name !== 'prepare' && name !== 'leave';
    if (isOut) goTo(current, 'arrive'); // the wait for the target before is over
    const isReplacing = phase === 'enter' && toSrc !== null && picture !== null;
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
    if (name !== 'prepare') bringUp(current);
    if (!isOut) return;
    if (phase === 'leave') afterLeave(current);
    else if (readiness === 'loading') wait(current, current.target.since);
    else void arrive(current, null);
  }

  function onFactsChange() {
    const current = run;
    if (!current) return;
    const facts = host.facts();
    const { from, to } = current.view;
    const { name } = current.step;
    if (isSwitchGated(facts)) return giveUp(current, 'gate');

    const { activeId } = facts.app;
    if (activeId !== to) {
      const isOwnEcho =
        [...current.opening].some(({ id }) => id === activeId) || (activeId === from && name === 'prepare');
      if (isOwnEcho) return host.setActive(to);
      clear(); // somebody else has opened another service
      if (name !== 'prepare') host.done();
      return;
    }

    const readiness = resolveReadiness(facts, to);
    if (readiness === null || !canShowServicePage(facts.app, from)) return giveUp(current, 'state');
    if (name === 'wait' && readiness === 'ready') arriveLoaded(current);
    if (name === 'cover' && !facts.overlay.open) later(goTo(current, 'settle'), timing.settleMs, clear);
  }

  const isUnderWay = (current: Run | null): current is Run => current !== null && current.view.phase !== 'settle';

  return Object.freeze({
    async go(id: string) {
      if (isUnderWay(run)) return retarget(run, id);
      clear();
      const planned = planSwitch(host.facts(), id, host.motion(), host.snapshots.get);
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
      const { name } = current.step;
      const isThere = name === 'arrive' || name === 'enter';
      if (name === 'wait' || (!isThere && resolveReadiness(host.facts(), current.view.to) !== 'ready')) return;
      host.dropPlain();
      if (name === 'prepare') void fallBack(current);
      else settle(current);
    },

    reloaded() {
      if (run?.step.name === 'wait') wait(run, performance.now());
    },

    getView: () => view,
    subscribe: changed.on,
    dispose() {
      clear();
      changed.clear();
    },
  });
}
