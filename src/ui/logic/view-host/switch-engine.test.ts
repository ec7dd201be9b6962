import assert from 'node:assert/strict';
import { afterEach, beforeEach, test, vi } from 'vitest';
import type { ServiceRuntimeState, ServiceStatus } from '../../../shared/services/runtime-state';
import type { AppState } from '../../state/store/app-state';
import { createSnapshotCache } from './snapshot-cache';
import { createSwitchEngine } from './switch-engine';
import type { SwitchHost } from './switch-host';
import { rememberReadiness, type SwitchFacts, type SwitchMotion } from './switch-plan';
import { SWITCH_TIMING } from './switch-view';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

type World = {
  statuses?: Record<string, ServiceStatus>;
  motion?: SwitchMotion;
  modality?: 'keyboard' | 'pointer';
  /** What the core answers when it is asked for a picture of the page that is shown. */
  snapshot?: string | null;
  /** And of the page that it holds back; `null` while that has painted nothing. */
  targetSnapshot?: () => Promise<string | null>;
  cached?: Record<string, string>;
  activate?: (id: string) => Promise<unknown>;
};

/** The user is at service `a`; `b`, `c` and `d` are ready unless the test says otherwise. */
function setup(world: World = {}) {
  const log: string[] = [];
  const snapshots = createSnapshotCache();
  for (const [id, picture] of Object.entries(world.cached ?? { b: 'old b' })) {
    snapshots.remember(id, picture, snapshots.token());
  }
  const statuses: Record<string, ServiceStatus> = { a: 'ready', b: 'ready', c: 'ready', d: 'ready', ...world.statuses };
  const idle = (id: string) => ({ id, status: 'idle' }) as ServiceRuntimeState;
  rememberReadiness({ b: idle('b'), c: idle('c') }); // nothing of the test before
  const listeners = new Set<() => void>();
  const state = { activeId: 'a' as string | null, locked: false };
  const overlay: { -readonly [Key in keyof SwitchFacts['overlay']]: SwitchFacts['overlay'][Key] } = {
    open: false,
    mode: null,
    captured: null,
    snapshot: null,
    owner: null,
  };

  const change = (act: () => void) => {
    act();
    for (const listener of [...listeners]) listener();
  };
  const setActive = (id: string | null) => change(() => (state.activeId = id));

  const host: SwitchHost = {
    facts: () => ({
      app: {
        activeId: state.activeId,
        services: Object.keys(statuses).map((id) => ({ id, enabled: true })),
        states: Object.fromEntries(Object.entries(statuses).map(([id, status]) => [id, { id, status }])),
        lock: { locked: state.locked },
        settings: { services: { clickWakes: false } },
      } as unknown as AppState,
      isTeamPanelOpen: false,
      isPrivacyScreenActive: false,
      overlay,
    }),
    subscribe(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    motion: () => world.motion ?? 'full',
    modality: () => world.modality ?? 'pointer',
    snapshots,
    snapshot: async () => (world.snapshot === undefined ? 'a now' : world.snapshot),
    targetSnapshot() {
      log.push('target picture');
      return world.targetSnapshot?.() ?? Promise.resolve(`fresh ${state.activeId}`);
    },
    decode: async () => {},
    painted: async () => {},
    async activate(id) {
      log.push(`activate ${id}`);
      await world.activate?.(id);
      setActive(id); // the core tells the page, which may be somewhere else by then
    },
    done: (reason) => void log.push(['done', reason].filter(Boolean).join(' ')),
    async instant(id) {
      log.push(`instant ${id}`);
      setActive(id);
    },
    setActive,
    revert: () => log.push('revert'),
    failed: () => log.push('failed'),
    reveal: () => {},
    dropPlain: () => {},
  };
  const engine = createSwitchEngine(host);
  const phases: string[] = [];
  engine.subscribe(({ phase }) => phases.at(-1) !== phase && phases.push(phase));
  const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms);
  const setStatus = (id: string, status: ServiceStatus) => change(() => (statuses[id] = status));
  return { engine, log, phases, wait, setStatus, setActive, change, state, overlay, view: engine.getView };
}

test('fades from the picture of the old page to a fresh one of the new page', async () => {
  const { engine, log, phases, wait, view } = setup();
  void engine.go('b');
  await wait(SWITCH_TIMING.leaveMs);
  assert.deepEqual(log, ['activate b', 'target picture']);
  assert.equal(view().fromSrc, 'a now');
  assert.equal(view().toSrc, 'fresh b');
  await wait(SWITCH_TIMING.enterMs + SWITCH_TIMING.settleMs);
  assert.deepEqual(phases, ['prepare', 'leave', 'enter', 'settle', 'idle']);
  assert.equal(log.at(-1), 'done');
});

test('a page that loads gets a card, then a notice, and comes in as soon as it has painted', async () => {
  let painted: string | null = null;
  const { engine, log, wait, view } = setup({ statuses: { b: 'loading' }, targetSnapshot: async () => painted });
  void engine.go('b');
  await wait(SWITCH_TIMING.spinnerDelayMs - 1);
  assert.deepEqual([view().phase, view().card], ['wait', 'hidden']);
  await wait(1);
  assert.equal(view().card, 'shown');
  await wait(SWITCH_TIMING.slowMs);
  assert.equal(view().slow, true);
  painted = 'b at last';
  await wait(100); // the next try to take its picture
  assert.deepEqual([view().card, view().slow], ['leaving', false]);
  await wait(SWITCH_TIMING.spinnerOutMs);
  assert.deepEqual([view().phase, view().toSrc], ['enter', 'b at last']);
  await wait(1_000);
  assert.deepEqual([view().phase, log.at(-1)], ['idle', 'done']);
});

test('a page that says it has loaded is shown by a fresh picture', async () => {
  const { engine, wait, view, setStatus } = setup({ statuses: { b: 'loading' } });
  void engine.go('b');
  await wait(1_000);
  setStatus('b', 'ready');
  await wait(SWITCH_TIMING.spinnerOutMs);
  assert.deepEqual([view().phase, view().toSrc], ['enter', 'fresh b']);
});

test('a page that never paints is shown after half a minute; reloading it starts the time again', async () => {
  const { engine, log, wait, view } = setup({ statuses: { b: 'loading' }, targetSnapshot: async () => null });
  void engine.go('b');
  await wait(20_000);
  engine.reloaded();
  assert.equal(view().slow, false);
  await wait(SWITCH_TIMING.hardCapMs - 1);
  assert.equal(view().phase, 'wait');
  await wait(1);
  assert.equal(log.at(-1), 'done cap');
});

test('without a picture of the old page the new one opens at once', async () => {
  const { engine, log, wait, view } = setup({ snapshot: null });
  void engine.go('b');
  await wait(0);
  assert.deepEqual([view().phase, log], ['idle', ['instant b']]);
});

test('a second choice takes the running switch along, and late pictures of the first are dropped', async () => {
  const answers: Array<(picture: string) => void> = [];
  const { engine, log, phases, wait, view, state } = setup({
    cached: { b: 'old b', c: 'old c' },
    targetSnapshot: () => new Promise((resolve) => answers.push(resolve)),
  });
  void engine.go('b');
  await wait(10);
  void engine.go('c');
  assert.equal(state.activeId, 'c');
  await wait(SWITCH_TIMING.leaveMs);
  assert.equal(state.activeId, 'c'); // the core's word about b has not taken it back
  answers[0]?.('late b');
  await wait(0);
  answers[1]?.('fresh c');
  await wait(0);
  assert.deepEqual([view().phase, view().toSrc, view().to], ['enter', 'fresh c', 'c']);
  await wait(1_000);
  assert.deepEqual(phases, ['prepare', 'leave', 'enter', 'settle', 'idle']);
  assert.deepEqual(log, ['activate b', 'target picture', 'activate c', 'target picture', 'done']);
});

test('a choice made while the last picture is waited for does not get stuck', async () => {
  const { engine, wait, view } = setup({
    cached: { b: 'old b', c: 'old c' },
    targetSnapshot: () => new Promise(() => {}),
  });
  void engine.go('b');
  await wait(SWITCH_TIMING.leaveMs + 20);
  assert.equal(view().phase, 'leave'); // out, and waiting a moment for a fresh b
  void engine.go('c');
  await wait(SWITCH_TIMING.warmSnapGraceMs);
  assert.deepEqual([view().phase, view().toSrc], ['enter', 'old c']);
});

test('a choice made while a page loads takes the loading card away, and the last picture comes in', async () => {
  const { engine, log, wait, view } = setup({
    statuses: { b: 'loading' },
    cached: { c: 'old c' },
    targetSnapshot: () => new Promise(() => {}),
  });
  void engine.go('b');
  await wait(SWITCH_TIMING.spinnerDelayMs);
  void engine.go('c');
  assert.deepEqual([view().phase, view().card], ['wait', 'leaving']);
  await wait(SWITCH_TIMING.spinnerOutMs);
  assert.deepEqual([view().phase, view().toSrc], ['enter', 'old c']);
  assert.deepEqual(log, ['activate b', 'activate c', 'target picture']);
});

test('a service it has passed by can be opened elsewhere while it still waits for another', async () => {
  const { engine, log, wait, view, state, setActive } = setup({
    statuses: { b: 'loading', c: 'loading' },
    targetSnapshot: async () => null,
  });
  void engine.go('b');
  await wait(500);
  void engine.go('c');
  await wait(500);
  setActive('b'); // by a click on its notification
  await wait(0);
  assert.deepEqual([state.activeId, view().phase, log.at(-1)], ['b', 'idle', 'done']);
});

test('going back before anything has happened asks nothing of the core but to release its page', async () => {
  const { engine, log, wait } = setup();
  const going = engine.go('b');
  void engine.go('a');
  await wait(0);
  await going;
  assert.deepEqual(log, ['done']);
});

test('ends when something else happens', async () => {
  type Setup = ReturnType<typeof setup>;
  const cases: Array<[name: string, act: (world: Setup) => void, rest: string[]]> = [
    ['the app is locked', ({ change, state }) => change(() => (state.locked = true)), ['done']],
    ['the target fails', ({ setStatus }) => setStatus('b', 'error'), ['done']],
    ['another service was opened elsewhere', ({ setActive }) => setActive('d'), ['done']],
    ['another activation takes over', ({ engine }) => engine.cancel('replaced'), []],
    ['the account has changed', ({ engine }) => engine.cancel('abort'), ['done']],
  ];
  for (const [name, act, rest] of cases) {
    const world = setup();
    void world.engine.go('b');
    await world.wait(50);
    world.log.length = 0;
    act(world);
    await world.wait(60_000);
    assert.deepEqual([world.view().phase, world.log], ['idle', rest], name);
  }
});

test('a service that the core cannot open gives the old page back', async () => {
  const { engine, log, wait, view } = setup({ activate: () => Promise.reject(new Error('no')) });
  void engine.go('b');
  await wait(0);
  assert.deepEqual([view().phase, log.slice(-2)], ['idle', ['done', 'failed']]);
});

test('whoever types or clicks sees the new page at once, if there is one', async () => {
  const ready = setup();
  void ready.engine.go('b');
  await ready.wait(20);
  ready.engine.finishNow();
  assert.equal(ready.view().phase, 'settle');

  const loading = setup({ statuses: { b: 'loading' } });
  void loading.engine.go('b');
  await loading.wait(500);
  loading.engine.finishNow();
  assert.equal(loading.view().phase, 'wait');
});

test('the new picture stays until a menu over it has closed', async () => {
  const { engine, wait, view, overlay, change } = setup();
  void engine.go('b');
  await wait(SWITCH_TIMING.leaveMs + SWITCH_TIMING.enterMs);
  overlay.open = true;
  await wait(5_000);
  assert.deepEqual([view().phase, view().toSrc], ['settle', 'fresh b']);
  change(() => (overlay.open = false));
  await wait(SWITCH_TIMING.settleMs);
  assert.equal(view().phase, 'idle');
});

test('under an open menu a page that hangs does not show the old page', async () => {
  const { engine, wait, view, overlay } = setup({ cached: {}, targetSnapshot: async () => null });
  overlay.open = true;
  overlay.snapshot = 'a below the menu';
  overlay.owner = 'a';
  void engine.go('b');
  await wait(2_000);
  assert.deepEqual([view().phase, view().fromSrc, view().toSrc], ['settle', null, null]);
});
