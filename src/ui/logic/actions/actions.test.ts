/*
 * Drives the user's actions against a bridge that holds each request until the test answers or
 * fails it. A typical test starts an action without awaiting it, checks what the store shows at
 * once, settles the request by its channel name, then checks state and toasts again. Requests on
 * the same channel are handed out oldest first, which the tests with two competing choices depend
 * on. The bridge, store and toasts are set up anew before each test. The last tests mostly check
 * plain list and state functions and send nothing.
 */
import assert from 'node:assert/strict';
import { beforeEach, test } from 'vitest';
import type { ActivityEntry } from '../../../shared/assistant/activity-entry';
import type { ServiceInstance } from '../../../shared/services/service';
import type { Workspace } from '../../../shared/services/workspace';
import { installManualBridge } from '../../../testing/fixtures/manual-bridge';
import { openHvChat, useHvChatShellStore } from '../../state/chat/hv-chat-shell-store';
import { setActivity } from '../../state/store/activity';
import { initialAppState } from '../../state/store/app-state';
import { useAppStore } from '../../state/store/app-store';
import { isServiceOpenable } from '../../state/store/selectors';
import { setActiveBase, setServicesBase } from '../../state/store/services';
import { setActiveWorkspaceBase, setWorkspacesBase } from '../../state/store/workspaces';
import { toast, useToastStore } from '../toasts/toast-queue';
import { clearActivity } from './core-requests';
import { moveAmongVisible, moveIdTo, nextServiceId } from './list-steps';
import { lockNow } from './lock';
import { activateService, moveServiceStep, removeService, serviceAction, updateService } from './services';
import { toggleDoNotDisturb } from './settings';
import { activateWorkspace, addWorkspace } from './workspaces';

/**
 * The cast allows a partial service: it carries only what these tests read. A null workspaceId
 * means that it belongs to no workspace.
 */
const service = (id: string, workspaceId: string | null = null) =>
  ({ id, name: id, enabled: true, workspaceId, ai: {}, appearance: {} }) as ServiceInstance;
const workspace = (id: string) => ({ id, name: id }) as Workspace;

const state = () => useAppStore.getState();
const shown = () => ({ service: state().activeId, workspace: state().activeWorkspaceId });
/**
 * Descriptions and error details are left out, so the assertions compare only kind and title.
 */
const toasts = () => useToastStore.getState().toasts.map(({ kind, title }) => `${kind}: ${title}`);

let core: ReturnType<typeof installManualBridge>;
beforeEach(() => {
  core = installManualBridge();
  // The final true replaces the whole state instead of merging into it, so nothing set by an
  // earlier test survives. The language given here is the one in which the expected toast titles
  // are written.
  useAppStore.setState(initialAppState({ userAgent: '', language: 'id' }, 0), true);
  // The order matters: a stands before c, so it is the one picked when w1 has to choose a service.
  setServicesBase([service('a', 'w1'), service('b', 'w2'), service('c', 'w1'), service('d')]);
  setWorkspacesBase([workspace('w1'), workspace('w2'), workspace('empty')]);
  // This is the confirmed choice, to which a failed activation falls back.
  setActiveBase('a');
  toast.dismiss();
});

// The removal closes the service and hides it before the core answers, hence null and 3 of 4. On
// failure the service is still in the base list, so the removal counts as failed and the open
// service is restored. Had it been gone from that list, the answer would be true with a warning.
test('a service that the core will not remove comes back, and is open again', async () => {
  const removal = removeService('a');
  assert.deepEqual([shown().service, state().services.length], [null, 3]);
  await core.request('services:remove').fail();
  assert.equal(await removal, false);
  assert.deepEqual([shown().service, state().services.length], ['a', 4]);
  assert.deepEqual(toasts(), ['error: Perubahan layanan gagal disimpan']);
});

test('a change shows at once and then as the core keeps it', async () => {
  const change = updateService('a', { name: ' A ' });
  assert.equal(state().services[0]?.name, ' A ');
  // The answer replaces the whole entry, so the core's trimmed name wins over the one typed.
  await core.request('services:update').answer({ ...service('a'), name: 'A' });
  assert.equal(await change, true);
  assert.equal(state().services[0]?.name, 'A');
});

// The workspace follows only after services:activate has succeeded. The workspaces:activate
// request that this causes is left unanswered, since the new workspace shows optimistically.
test('opening a service of another workspace shows that workspace, once the core has opened it', async () => {
  // Some workspace must be active here: with null, nothing is followed.
  setActiveWorkspaceBase('w1');
  void activateService('b');
  assert.deepEqual(shown(), { service: 'b', workspace: 'w1' });
  await core.request('services:activate').answer();
  assert.deepEqual(shown(), { service: 'b', workspace: 'w2' });

  void activateService('d'); // belongs to none
  await core.request('services:activate').answer();
  assert.equal(shown().workspace, null);
});

// The failure of b must leave c alone, because c was chosen later. When c fails as well, the
// confirmed a is shown again.
test('a service that could not be opened does not take a newer choice back', async () => {
  void activateService('b');
  void activateService('c');
  await core.request('services:activate').fail();
  assert.equal(shown().service, 'c');
  await core.request('services:activate').fail();
  assert.equal(shown().service, 'a');
});

// The chat is closed before the check for the same id, and that check returns before a request is
// sent.
test('opening what is open only brings it back to the front', async () => {
  openHvChat();
  await activateService('a');
  assert.equal(useHvChatShellStore.getState().open, false);
  assert.deepEqual(core.waiting(), []);
});

test('a workspace opens one of its services, unless the home screen is open', async () => {
  // In w1, c is already a member and stays, while b is not and gives way to the first member, a.
  // The workspace without services leaves nothing open, and a null active service is the home
  // screen, which stays.
  const cases: Array<[active: string | null, target: string, expected: string | null]> = [
    ['c', 'w1', 'c'],
    ['b', 'w1', 'a'],
    ['b', 'empty', null],
    [null, 'w1', null],
  ];
  // No request is answered here, so the assertion sees the optimistic state alone.
  for (const [active, target, expected] of cases) {
    setActiveWorkspaceBase(null);
    setActiveBase(active);
    void activateWorkspace(target);
    assert.deepEqual(shown(), { service: expected, workspace: target });
  }
});

// Choosing w2 also moves the open service from a to b. The failure of w1 changes neither, and the
// failure of w2 takes both back. Both failures are reported, even the outdated one, hence two
// toasts.
test('a workspace that could not be opened does not take a newer choice back', async () => {
  void activateWorkspace('w1');
  void activateWorkspace('w2');
  await core.request('workspaces:activate').fail();
  assert.deepEqual(shown(), { service: 'b', workspace: 'w2' });
  await core.request('workspaces:activate').fail();
  assert.deepEqual(shown(), { service: 'a', workspace: null });
  assert.equal(toasts().length, 2);
});

test('a new workspace takes its services in one by one, whatever happens to one of them', async () => {
  const adding = addWorkspace({ name: 'New', icon: 'folder', color: '#ffffff' }, ['a', 'b']);
  await core.request('workspaces:add').answer(workspace('w9'));
  // Only one update is waiting although two services were given: the next is sent once the
  // previous one has settled.
  assert.deepEqual(core.waiting(), ['services:update']);
  await core.request('services:update').fail();
  await core.request('services:update').answer(service('b', 'w9'));
  assert.equal((await adding)?.id, 'w9');
  // The update of a failed, so it stays in w1, while b has moved to w9.
  assert.deepEqual(
    state().services.map(({ workspaceId }) => workspaceId),
    ['w1', 'w9', 'w1', null],
  );
});

// A reload of a locked service is dropped without a toast, but a wake goes through. The word in
// the failure toast is the part of the channel name after the colon.
test('a locked service is not asked for what it would refuse', async () => {
  useAppStore.setState({ lock: { ...state().lock, lockedServices: ['a'] } });
  void serviceAction('services:reload', 'a');
  assert.deepEqual(core.waiting(), []);
  void serviceAction('services:wake', 'a');
  await core.request('services:wake').fail('no');
  assert.deepEqual(toasts(), ['error: Tindakan gagal: wake']);
});

test('locking says what it locked, unless the lock screen says it', async () => {
  void lockNow();
  // With no lock configured nothing is sent, and the user gets only the offer to set one up.
  assert.deepEqual([core.waiting(), toasts()], [[], ['info: Kunci aplikasi belum diatur']]);
  toast.dismiss();

  const { lock, settings } = state();
  // With the app lock off, only services get locked. Three are protected and one is locked
  // already, so the toast counts 2.
  useAppStore.setState({
    lock: { ...lock, configured: true, protectedServices: ['a', 'b', 'c'], lockedServices: ['a'] },
    settings: { ...settings, lock: { ...settings.lock, app: false } },
  });
  void lockNow();
  await core.request('lock:lockNow').answer();
  assert.deepEqual(toasts(), ['success: 2 layanan dikunci']);
});

// The second toggle reads the optimistic result of the first, so it sends false although neither
// request has been answered.
test('quick toggles each take the opposite of what is shown, and their toasts replace each other', async () => {
  void toggleDoNotDisturb();
  void toggleDoNotDisturb();
  const [first, second] = [core.request('settings:update'), core.request('settings:update')];
  assert.deepEqual(
    [first.args, second.args],
    [[{ doNotDisturb: { enabled: true } }], [{ doNotDisturb: { enabled: false } }]],
  );
  await first.answer(state().settingsBase);
  await second.answer(state().settingsBase);
  assert.deepEqual(toasts(), ['info: Jangan Ganggu dimatikan']);
});

test('who ends the silence during the scheduled hours learns that it goes on', async () => {
  const { settings } = state();
  // The window runs from the start of this hour to two hours later, wrapping at midnight: at 23:15
  // it is 23:00 to 01:00. A window of one hour could end while the test runs.
  const [from, to] = [0, 2].map((later) => `${(new Date().getHours() + later) % 24}`.padStart(2, '0').concat(':00'));
  const doNotDisturb = { ...settings.doNotDisturb, enabled: true, scheduleEnabled: true, from: from!, to: to! };
  useAppStore.setState({ settings: { ...settings, doNotDisturb } });
  void toggleDoNotDisturb();
  await core.request('settings:update').answer(state().settingsBase);
  assert.deepEqual(toasts(), ['info: Jangan Ganggu terjadwal sedang berlangsung']);
});

test('a log that could not be cleared comes back, with what arrived meanwhile', async () => {
  const entry = (commandId: string, receivedAt: string) => ({ commandId, receivedAt }) as ActivityEntry;
  setActivity([entry('1', '2026-01-01')]);
  const clearing = clearActivity();
  assert.equal(state().activity.length, 0);
  // This entry arrives while the clearing is still waiting. Putting the old list back as it was
  // would lose it.
  setActivity([entry('2', '2026-01-02')]);
  await core.request('activity:clear').fail();
  assert.equal(await clearing, false);
  assert.deepEqual(
    state().activity.map(({ commandId }) => commandId),
    ['2', '1'],
  );
});

test('which services can be opened', () => {
  // A ready status is not enough, since a transfer or the assistant blocks opening, while an error
  // that is being retried does not.
  const runtimes: Array<[name: string, runtime: object, expected: boolean]> = [
    ['failed', { status: 'error', error: {} }, false],
    ['trying again', { status: 'error', error: { retrying: true } }, true],
    ['asleep', { status: 'hibernated' }, false],
    ['leaving for another computer', { status: 'ready', transfer: {} }, false],
    ['used by the assistant', { status: 'ready', aiBusy: {} }, false],
    ['loading', { status: 'loading' }, true],
  ];
  for (const [name, runtime, expected] of runtimes) {
    const facts = { ...state(), states: { a: runtime } } as ReturnType<typeof state>;
    assert.equal(isServiceOpenable(facts, 'a'), expected, name);
  }
  // The service is listed but has no runtime state, which counts as openable. An id that is not
  // listed does not.
  assert.equal(isServiceOpenable(state(), 'a'), true, 'never loaded');
  assert.equal(isServiceOpenable(state(), 'unknown'), false);
});

test('steps through the services and past the visible neighbours', () => {
  const ids = ['a', 'b', 'c'];
  // From c, (2 + 1) % 3 gives 0, which is a. From a, (0 - 1) % 3 gives -1, which at() reads as the
  // last entry, c.
  assert.deepEqual([nextServiceId(ids, 'c', 1), nextServiceId(ids, 'a', -1)], ['a', 'c']);
  assert.deepEqual(
    [nextServiceId(ids, null, 1), nextServiceId(ids, 'gone', -1), nextServiceId([], 'a', 1)],
    ['a', 'c', null],
  );
  // b and d lie in another workspace and keep their places.
  assert.deepEqual(moveAmongVisible(['a', 'b', 'c', 'd'], ['a', 'c'], 'a', 1), ['b', 'c', 'a', 'd']);
  // Without c the list is a, b, d. Its visible neighbour a is at 0, so c goes in there and passes
  // the hidden b as well.
  assert.deepEqual(moveAmongVisible(['a', 'b', 'c', 'd'], ['a', 'c'], 'c', -1), ['c', 'a', 'b', 'd']);
  assert.equal(moveServiceStep('a', -1), null);
  // The target's place is read before the removal: c is at 2, so a lands behind it. Moving
  // upwards, c lands in front of a.
  assert.deepEqual(moveIdTo(ids, 'a', 'c'), ['b', 'c', 'a']);
  assert.deepEqual(moveIdTo(ids, 'c', 'a'), ['c', 'a', 'b']);
});
