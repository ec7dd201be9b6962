// @vitest-environment happy-dom
import assert from 'node:assert/strict';
import { act } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, test } from 'vitest';
import { installManualBridge } from '../../../testing/fixtures/manual-bridge';
import { CATALOG, service } from '../../../testing/played-core/scenes';
import { useDialogStore } from '../../logic/dialogs/dialog-store';
import { useAppStore } from '../../state/store/app-store';
import { setServicesBase } from '../../state/store/services';
import { markOnboarded } from './onboarded';
import { Onboarding } from './onboarding';
import { twinParts, wizardCatalog } from './wizard-services';

// Plays the wizard in a simulated DOM against a bridge whose requests wait until the test answers
// or fails them, so each moment between two additions can be looked at. The stores and
// localStorage are shared by all tests and decide the first step, which is why they are reset
// before each one. The helpers render, press buttons by their Indonesian names and read the step
// bar. React needs the flag set here to accept updates wrapped in act.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

let core: ReturnType<typeof installManualBridge>;
let root: Root;
// Empty storage and an empty list of services together make the wizard begin with the language. A
// test that wants another first step changes one of them before start().
beforeEach(async () => {
  core = installManualBridge();
  localStorage.clear();
  useAppStore.setState({ catalog: CATALOG, activeId: null });
  setServicesBase([]);
  root = createRoot(document.body.appendChild(document.createElement('div')));
});
// Unmounting inside act runs the wizard's clean-up, which writes the onboarding mark in the dialog
// store, before the next test begins.
afterEach(() => act(async () => root.unmount()));

const start = () => act(async () => root.render(<Onboarding />));
/**
 * The aria-label wins over the text, and the match is exact. Service cards are found this way,
 * since their text may be split into base and variant. A missing name makes the click throw and so
 * fails the test.
 */
const button = (name: string) =>
  [...document.querySelectorAll('button')].find((one) => (one.ariaLabel ?? one.textContent) === name)!;
/**
 * Each name is looked up after the press before it has been rendered. So 'Lanjut', 'Lanjut'
 * presses the buttons of two successive steps.
 */
const press = (...names: string[]) =>
  names.reduce((before, name) => before.then(() => act(async () => button(name).click())), Promise.resolve());
/**
 * Number and name follow each other without a space, as in '3Layanan'. The current step shows its
 * number, while the passed ones show a tick.
 */
const step = () => document.querySelector('[aria-current=step]')?.textContent;

test('adds what was ticked, one after the other, and opens the first of them', async () => {
  await start();
  // Google Calendar is ticked, unticked and ticked again, which moves it to the end: the order is
  // Telegram, Gmail, Google Calendar.
  await press('Lanjut', 'Lanjut', 'Google Calendar', 'Telegram', 'Gmail', 'Google Calendar', 'Google Calendar');
  await press('Tambahkan 3 layanan');

  const telegram = core.request('services:add');
  // The empty waiting list shows that the second request is not sent while the first is
  // unanswered.
  assert.deepEqual([telegram.args, core.waiting()], [[{ type: 'telegram' }], []]);
  // The name 'calendar' is taken on purpose, in lower case. Google Calendar with its short name
  // must then become 'Calendar 2'.
  await act(() => telegram.answer(service('telegram', 1, { name: 'calendar' })));
  assert.ok(useDialogStore.getState().onboarding); // the home screen stays with the wizard
  // This is Gmail's request. Its failure must not stop the loop, so Google Calendar's request
  // follows.
  await act(() => core.request('services:add').fail('penuh'));
  const calendar = core.request('services:add');
  assert.deepEqual(calendar.args, [{ type: 'google-calendar', name: 'Calendar 2' }]);
  await act(() => calendar.answer(service('google-calendar', 3)));

  assert.equal(step(), '4Selesai');
  await press('Mulai pakai');
  // The first added service opens, not the last one.
  assert.deepEqual(core.request('services:activate').args, ['telegram-000001']);
  assert.ok(!useDialogStore.getState().onboarding);
});

test('when nothing could be added, the choice stays to try again', async () => {
  markOnboarded(); // whoever knows the wizard starts with the services
  await start();
  await press('Telegram', 'Tambahkan 1 layanan');
  // With nothing added, onAdded is not called. The step and the ticks stay, so the same button can
  // be pressed again.
  await act(() => core.request('services:add').fail());
  assert.equal(step(), '3Layanan');
  await press('Tambahkan 1 layanan');
  assert.deepEqual(core.waiting(), ['services:add']);
});

test('goes on after its first page has added a service, once', async () => {
  await start();
  await press('Tambah layanan');
  await act(async () => setServicesBase([service('telegram', 1)]));
  const leave = () => act(async () => root.render(null));
  await leave(); // the service opens
  assert.ok(useDialogStore.getState().onboarding);

  // The storage still knows nothing of a finished wizard, but one service exists now, so the
  // wizard starts with the look instead of the language.
  await start();
  assert.equal(step(), '2Tampilan');
  // The second press is on the services step. Nothing is ticked there and a service exists, so its
  // button leads on without adding.
  await press('Lanjut', 'Lanjut');
  assert.equal(step(), '4Selesai');
  await leave();
  assert.ok(!useDialogStore.getState().onboarding);
});

test('offers the popular services first, and none that needs an address', () => {
  const ids = wizardCatalog(CATALOG).map(({ id }) => id);
  // Popular ids that this catalog does not offer, such as 'messenger', leave no gap: the next ones
  // move up.
  assert.deepEqual(ids.slice(0, 5), ['whatsapp', 'telegram', 'instagram', 'gmail', 'discord']);
  assert.ok(!ids.includes('mattermost') && !ids.includes('custom'));
});

test('a name that begins like another one is shown as its variant', () => {
  const catalog = ['Chat', 'Chat Plus', 'Chat Plus Pro', 'Chatter', ''].map((name) => ({ name }));
  const split = (name: string) => Object.values(twinParts({ name }, catalog));
  // Both 'Chat' and 'Chat Plus' fit as the beginning, and the longer one wins. 'Chatter' has no
  // space after 'Chat', so it stays whole.
  assert.deepEqual(split('Chat Plus Pro'), ['Chat Plus', 'Pro']);
  assert.deepEqual(split('Chatter'), ['Chatter', null]);
});
