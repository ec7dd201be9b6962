// @vitest-environment happy-dom
import assert from 'node:assert/strict';
import { act } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, test } from 'vitest';
import type { Workspace } from '../../../shared/services/workspace';
import { installManualBridge } from '../../../testing/fixtures/manual-bridge';
import { service } from '../../../testing/played-core/scenes';
import { closeWorkspaceEditor, isDialogOpen, openWorkspaceEditor } from '../../logic/dialogs/dialog-store';
import { useToastStore } from '../../logic/toasts/toast-queue';
import { setServicesBase } from '../../state/store/services';
import { setWorkspacesBase } from '../../state/store/workspaces';
import { WorkspaceEditor } from './workspace-editor';
import { firstGrapheme, validateWorkspace } from './workspace-rules';

// Tells React that updates run inside act here; without it React warns at each act call.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

/**
 * The number sets id and name alike: workspace(1) is 'ws-000001', called 'Grup 1'.
 */
const workspace = (number: number): Workspace => ({
  id: `ws-${String(number).padStart(6, '0')}`,
  name: `Grup ${number}`,
  icon: 'home',
  color: '#123456',
  muted: false,
  createdAt: '2026-01-05T08:00:00.000Z',
});
const work = workspace(1);
const telegram = service('telegram', 1);
/**
 * Gmail and Notion start inside `work`, so the tests can take one out and check that the other
 * stays put.
 */
const gmail = service('gmail', 2, { workspaceId: work.id });
const notion = service('notion', 3, { workspaceId: work.id });

let core: ReturnType<typeof installManualBridge>;
let root: Root;
// The stores are filled before the first render, and the editor is mounted closed; each test opens
// it itself.
beforeEach(async () => {
  core = installManualBridge();
  setServicesBase([telegram, gmail, notion]);
  setWorkspacesBase([work]);
  root = createRoot(document.body.appendChild(document.createElement('div')));
  await act(async () => root.render(<WorkspaceEditor />));
});
// The dialog store lives outside the React root, so without closing first an open editor would
// carry over into the next test.
afterEach(async () => {
  await act(async () => closeWorkspaceEditor());
  await act(async () => root.unmount());
});

const open = (...args: Parameters<typeof openWorkspaceEditor>) => act(async () => openWorkspaceEditor(...args));
const isOpen = () => isDialogOpen('workspaceEditor');
const checkbox = (name: string) => document.querySelector<HTMLElement>(`[role=checkbox][aria-label="${name}"]`)!;
const alerts = () => [...document.querySelectorAll('[role=alert]')].map(({ textContent }) => textContent);
/**
 * Sends the event straight to the form, past the button and the browser's own checks, so it is the
 * form's validation that is tested.
 */
const submit = () =>
  act(async () =>
    document.querySelector('form')!.dispatchEvent(new Event('submit', { bubbles: true, cancelable: true })),
  );
const typeName = (name: string) =>
  act(async () => {
    const field = document.querySelector('input')!;
    // React puts its own value setter on the input to remember the last value. Calling the
    // prototype's setter goes round that, so the input event counts as a real change.
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(field, name);
    field.dispatchEvent(new Event('input', { bubbles: true }));
  });

test('a new workspace opens with the service that it was made for', async () => {
  await open(null, telegram.id);
  // A name of blanks alone must send nothing to the core and show a single message.
  await typeName('  ');
  await submit();
  assert.deepEqual([core.waiting(), alerts()], [[], ['Isi nama workspace.']]);

  await typeName(' Keluarga ');
  await submit();
  const request = core.request('workspaces:add');
  assert.deepEqual(request.args, [{ name: 'Keluarga', icon: 'briefcase', color: '#6366f1' }]);
  const added = workspace(2);
  // The move can only be asked for after this answer, since it needs the new id. The editor then
  // closes, and activation comes last.
  await act(() => request.answer(added));
  const move = core.request('services:update');
  assert.deepEqual(move.args, [telegram.id, { workspaceId: added.id }]);
  await act(() => move.answer({ ...telegram, workspaceId: added.id }));
  assert.equal(isOpen(), false);
  assert.deepEqual(core.request('workspaces:activate').args, [added.id]);
});

test('saving moves only the services that were ticked or unticked', async () => {
  await open(work.id);
  await act(async () => checkbox('Telegram').click());
  await act(async () => checkbox('Gmail').click());
  // This service joins the workspace without being ticked or unticked in the form. Saving must
  // send no move for it, which the empty waiting list at the end confirms.
  const late = service('trello', 4, { workspaceId: work.id });
  await act(async () => setServicesBase([telegram, gmail, notion, late])); // it came in while the editor was open
  await submit();
  const update = core.request('workspaces:update');
  assert.deepEqual(update.args, [work.id, { name: work.name, icon: work.icon, color: work.color }]);
  await act(() => update.answer(work));
  // Moves go out one at a time: the request for Gmail exists only once that for Telegram has been
  // settled, here by a failure.
  const moveIn = core.request('services:update');
  await act(() => moveIn.fail()); // the others move all the same
  const moveOut = core.request('services:update');
  assert.deepEqual(
    [moveIn.args, moveOut.args],
    [
      [telegram.id, { workspaceId: work.id }],
      [gmail.id, { workspaceId: null }],
    ],
  );
  await act(() => moveOut.answer({ ...gmail, workspaceId: null }));
  assert.deepEqual([core.waiting(), isOpen()], [[], false]);
  // The failed move leaves areAllMoved false, so no success toast follows and the error stays the
  // last one.
  assert.equal(useToastStore.getState().toasts.at(-1)?.kind, 'error'); // nothing says that all is well
});

test('a refusal keeps what was entered, and a late answer leaves another editor alone', async () => {
  await open();
  await typeName('Kantor');
  await submit();
  await act(() => core.request('workspaces:add').fail());
  assert.equal(document.querySelector('input')!.value, 'Kantor');
  // This request is left waiting while the editor is opened for another workspace. When its answer
  // arrives, closeOwn sees a different opening: the new editor stays open, and no activation is
  // sent.
  await submit();
  await open(work.id);
  await act(() => core.request('workspaces:add').answer(workspace(2)));
  assert.deepEqual([isOpen(), core.waiting()], [true, []]);
});

test('with fifty workspaces none can be added, but they can be changed', async () => {
  // Numbers 1 to 50, so `work` is among them and can still be opened for a change.
  await act(async () => setWorkspacesBase(Array.from({ length: 50 }, (_, number) => workspace(number + 1))));
  const isSubmitDisabled = () => document.querySelector<HTMLButtonElement>('[type=submit]')!.disabled;
  await open();
  assert.ok(isSubmitDisabled());
  assert.equal(alerts().length, 1);
  await open(work.id);
  assert.ok(!isSubmitDisabled());
});

/**
 * A flag is two code points and the family several joined ones, yet each must come out whole as
 * one character. Leading blanks are skipped, and a letter or digit is cut out but then refused as
 * an icon.
 */
const icons: Array<[typed: string, icon: string, isValid: boolean]> = [
  ['🚀🌿', '🚀', true],
  [' 🇮🇩🇲🇾', '🇮🇩', true],
  ['👨‍👩‍👧 keluarga', '👨‍👩‍👧', true],
  ['Abc', 'A', false],
  ['12', '1', false],
  [' ', '', false],
];
for (const [typed, icon, isValid] of icons) {
  test(`of "${typed}" the icon is "${icon}"`, () => {
    assert.equal(firstGrapheme(typed), icon);
    // The name is filled in, and only the icon's message is looked at.
    assert.equal(validateWorkspace({ name: 'a', icon }).icon === undefined, isValid);
  });
}
