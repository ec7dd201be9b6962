import assert from 'node:assert/strict';
import { beforeEach, test } from 'vitest';
import { DEFAULT_SETTINGS } from '../../../shared/app/settings';
import type { ActivityEntry } from '../../../shared/assistant/activity-entry';
import type { ServiceRuntimeState } from '../../../shared/services/runtime-state';
import type { ServiceInstance } from '../../../shared/services/service';
import { mergeActivityEntry } from './activity';
import { initialAppState } from './app-state';
import { useAppStore } from './app-store';
import { serviceBadgeTotal, workspaceCounters } from './counts';
import { replaceById } from './list-changes';
import { pushServiceOp, resolveServiceOp, setServicesBase, setStates } from './services';
import { pushSettingsPatch, resolveSettingsPatch, setSettingsBase } from './settings';
import { setActiveWorkspaceOptimistic } from './workspaces';

const service = (id: string, changes: Partial<ServiceInstance> = {}): ServiceInstance =>
  ({
    id,
    name: id,
    enabled: true,
    muted: false,
    showBadge: true,
    badgeStyle: 'count',
    ai: { read: true, send: false },
    appearance: { forceDark: false, customCss: 'a{}', customJs: '', userAgent: 'mine', acceptLanguage: null },
    ...changes,
  }) as ServiceInstance;

const runtime = (id: string, changes: Partial<ServiceRuntimeState> = {}): ServiceRuntimeState => ({
  id,
  status: 'ready',
  unread: 0,
  title: null,
  loggedIn: true,
  canGoBack: false,
  canGoForward: false,
  url: null,
  error: null,
  ...changes,
});

const shownIds = () => useAppStore.getState().services.map(({ id }) => id);
const shown = (id: string) => useAppStore.getState().services.find((known) => known.id === id);

beforeEach(() => {
  useAppStore.setState(initialAppState({ userAgent: '', language: 'id' }, 0), true);
  setServicesBase([service('a'), service('b'), service('c')]);
});

test('the newest pending change is shown, and each answer settles only its own', () => {
  pushServiceOp(1, { kind: 'patch', id: 'a', patch: { name: 'first' } });
  pushServiceOp(2, { kind: 'patch', id: 'a', patch: { name: 'second' } });
  assert.equal(shown('a')?.name, 'second');

  resolveServiceOp(1, (list) => replaceById(list, service('a', { name: 'first' })));
  assert.equal(shown('a')?.name, 'second');
  resolveServiceOp(2); // the core refused it
  assert.equal(shown('a')?.name, 'first');
});

test('a pushed list keeps the pending changes over it', () => {
  pushServiceOp(1, { kind: 'remove', id: 'b' });
  pushServiceOp(2, { kind: 'add', item: service('d') });
  pushServiceOp(3, { kind: 'reorder', ids: ['c'] });
  setServicesBase([service('a'), service('b'), service('c'), service('d')]);
  assert.deepEqual(shownIds(), ['c', 'a', 'd']);
});

test('a patch of one part of a record keeps its other parts', () => {
  pushServiceOp(1, { kind: 'patch', id: 'a', patch: { appearance: { forceDark: true }, ai: { send: true } } });
  assert.equal(shown('a')?.appearance.customCss, 'a{}');
  assert.equal(shown('a')?.appearance.forceDark, true);
  assert.deepEqual(shown('a')?.ai, { read: true, send: true });
});

test('settings: lists are replaced, absent fields stay, and a refusal brings the old value back', () => {
  const { spellcheck } = DEFAULT_SETTINGS;
  pushSettingsPatch(1, { spellcheck: { languages: ['fr'], enabled: undefined } });
  assert.deepEqual(useAppStore.getState().settings.spellcheck, { ...spellcheck, languages: ['fr'] });
  resolveSettingsPatch(1);
  assert.deepEqual(useAppStore.getState().settings, DEFAULT_SETTINGS);
});

test('the settings tell the active workspace, but only news ends a choice that is still pending', () => {
  const push = (activeId: string | null, hardwareAcceleration = true) =>
    setSettingsBase({ ...DEFAULT_SETTINGS, hardwareAcceleration, workspaces: { activeId } });
  push('w1');
  setActiveWorkspaceOptimistic('w2');
  push('w1');
  assert.equal(useAppStore.getState().activeWorkspaceId, 'w2');
  push('w3', false);
  assert.equal(useAppStore.getState().activeWorkspaceId, 'w3');
  assert.equal(useAppStore.getState().hwAccelAtBoot, true, 'the first record tells how the application was started');
});

test('runtime states wake only the readers of what changed', () => {
  setStates({ a: runtime('a'), b: runtime('b') });
  const before = useAppStore.getState();
  setStates({ a: runtime('a'), b: runtime('b') });
  assert.equal(useAppStore.getState(), before);

  setStates({ a: runtime('a', { unread: 1 }), b: runtime('b') });
  assert.notEqual(useAppStore.getState().states['a'], before.states['a']);
  assert.equal(useAppStore.getState().states['b'], before.states['b']);
  setStates({ a: runtime('a', { unread: 1 }) });
  assert.deepEqual(Object.keys(useAppStore.getState().states), ['a']);
});

test('a known command keeps its place in the activity log, and the log has an end', () => {
  const entry = (commandId: string, status = 'running') => ({ commandId, status }) as ActivityEntry;
  const list = [entry('2'), entry('1')];
  assert.deepEqual(mergeActivityEntry(list, entry('1', 'failed')), [entry('2'), entry('1', 'failed')]);
  assert.deepEqual(mergeActivityEntry(list, entry('3'), 2), [entry('3'), entry('2')]);
});

test('badges count what the user wants counted', () => {
  const services = [
    service('a', { workspaceId: 'w' }),
    service('b', { workspaceId: 'w', muted: true }),
    service('dot', { badgeStyle: 'dot' }),
    service('off', { workspaceId: 'w', enabled: false }),
  ];
  const states = Object.fromEntries(services.map(({ id }) => [id, runtime(id, { unread: 2.7, status: 'error' })]));
  assert.equal(serviceBadgeTotal(services, states), 2);
  assert.equal(serviceBadgeTotal(services, { a: runtime('a', { unread: 5_000_000 }) }), 1_000_000);
  const workspace = { id: 'w' } as Parameters<typeof workspaceCounters>[0][number];
  assert.deepEqual(workspaceCounters([workspace], services, states), {
    w: { services: 3, unread: 2.7, mutedUnread: 2.7, problems: 2 },
  });
});
