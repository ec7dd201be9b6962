import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { ServiceRuntimeState } from '../../../shared/services/runtime-state';
import type { AppState } from '../../state/store/app-state';
import { planSwitch, rememberReadiness, resolveReadiness, type SwitchFacts, type SwitchMotion } from './switch-plan';

type Overlay = SwitchFacts['overlay'];
const noOverlay: Overlay = { open: false, mode: null, captured: null, snapshot: null, owner: null };
const menu: Overlay = { open: true, mode: 'plain', captured: 'plain', snapshot: 'a under a menu', owner: 'a' };

/** The user is at `a` and wants to go to `b`. */
function factsWith(target: Partial<ServiceRuntimeState>, overlay = noOverlay, clickWakes = false): SwitchFacts {
  const app = {
    activeId: 'a',
    services: ['a', 'b'].map((id) => ({ id, enabled: true })),
    states: { a: { id: 'a', status: 'ready' }, b: { id: 'b', status: 'ready', ...target } },
    lock: { locked: false },
    settings: { services: { clickWakes } },
  } as unknown as AppState;
  return { app, isTeamPanelOpen: false, isPrivacyScreenActive: false, overlay };
}

test('which services have a page to show', () => {
  const cases: Array<[string, Partial<ServiceRuntimeState>, clickWakes: boolean, 'ready' | 'loading' | null]> = [
    ['put to sleep by hand', { status: 'hibernated', sleepReason: 'manual' }, false, null],
    ['put to sleep by hand, but a click wakes', { status: 'hibernated', sleepReason: 'manual' }, true, 'loading'],
    ['asleep because it was idle', { status: 'hibernated', sleepReason: 'idle' }, false, 'loading'],
    ['not loaded yet', { status: 'idle' }, false, 'loading'],
    ['failed, even while it tries again', { status: 'error', error: { retrying: true } as never }, false, null],
    ['ready', {}, false, 'ready'],
  ];
  for (const [name, target, clickWakes, expected] of cases) {
    assert.equal(resolveReadiness(factsWith(target, noOverlay, clickWakes), 'b'), expected, name);
  }
  assert.equal(resolveReadiness(factsWith({}), 'unknown'), null);
});

test('a page that was up can still be shown while it reloads', () => {
  const loading = factsWith({ status: 'loading' });
  rememberReadiness(factsWith({ status: 'error' }).app.states);
  assert.equal(resolveReadiness(loading, 'b'), 'loading');
  rememberReadiness(factsWith({ status: 'ready' }).app.states);
  assert.equal(resolveReadiness(loading, 'b'), 'ready');
});

test('what a switch starts with, and when there is none', () => {
  const blurred: Overlay = { ...menu, mode: 'blur', captured: 'blur' };
  const cases: Array<[string, SwitchFacts, SwitchMotion, cached: string | null, from: string | null | undefined]> = [
    ['a picture must be taken', factsWith({}), 'full', null, null],
    ['a menu shows one', factsWith({}, menu), 'full', null, 'a under a menu'],
    ['a menu without a picture', factsWith({}, { ...menu, snapshot: null }), 'full', null, undefined],
    ['a menu with the picture of another service', factsWith({}, { ...menu, owner: 'c' }), 'full', null, undefined],
    ['little motion and both pictures', factsWith({}), 'reduced', 'b', null],
    ['little motion and no picture of the target', factsWith({}), 'reduced', null, undefined],
    ['little motion under a dialog', factsWith({}, blurred), 'lite', 'b', undefined],
    ['full motion under a dialog', factsWith({}, blurred), 'full', 'b', 'a under a menu'],
    ['the team panel is open', { ...factsWith({}), isTeamPanelOpen: true }, 'full', 'b', undefined],
  ];
  for (const [name, facts, motion, cached, expected] of cases) {
    const plan = planSwitch(facts, 'b', motion, () => cached);
    assert.equal(plan ? (plan.overlayPicture?.src ?? null) : undefined, expected, name);
  }
});
