// @vitest-environment happy-dom
import assert from 'node:assert/strict';
import { act } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, test } from 'vitest';
import type { ServiceAppearance } from '../../../../shared/services/service';
import { installManualBridge } from '../../../../testing/fixtures/manual-bridge';
import { service } from '../../../../testing/played-core/scenes';
import { useAppStore } from '../../../state/store/app-store';
import { setServicesBase } from '../../../state/store/services';
import { ServiceAppearanceTab } from './service-appearance-tab';
import { userAgentPresets, userAgentProblem } from './user-agents';

// React expects this flag wherever act is used, and warns without it.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

const telegram = service('telegram', 1);
/**
 * Builds on the first record and not on the one in the store, so successive looks do not add up: a
 * second call forgets the fields of the first.
 */
const recordWith = (look: Partial<ServiceAppearance>) => ({
  ...telegram,
  appearance: { ...telegram.appearance, ...look },
});
/**
 * Reads the record from the store as it renders, so a change there reaches the tab as a new prop.
 */
const Tab = () => <ServiceAppearanceTab service={useAppStore(({ services }) => services[0]!)} />;

let core: ReturnType<typeof installManualBridge>;
let root: Root;
// The bridge and the record have to be there before the first render, since Tab takes services[0]
// for granted.
beforeEach(async () => {
  core = installManualBridge();
  setServicesBase([telegram]);
  root = createRoot(document.body.appendChild(document.createElement('div')));
  await act(async () => root.render(<Tab />));
});
// Unmounting takes the tab away but not its unsaved code, which is kept outside the component. A
// test that leaves typed code behind can thus affect a later one that looks at the same editor.
afterEach(() => act(async () => root.unmount()));

const store = (look: Partial<ServiceAppearance>) => act(async () => setServicesBase([recordWith(look)]));
/**
 * The style editor comes first in the page, so this finds it even when the script editor is shown
 * too.
 */
const editor = () => document.querySelector('textarea')!;
/**
 * Gives the text in the editor and whether the badge for unsaved code is on the page, found by its
 * Indonesian words.
 */
const shown = () => [editor().value, document.body.textContent.includes('Belum disimpan')];
/**
 * The editor looks at the physical key and Ctrl, so both are given. The event must bubble, because
 * React listens at the root.
 */
const pressSave = () =>
  act(async () => editor().dispatchEvent(new KeyboardEvent('keydown', { code: 'KeyS', ctrlKey: true, bubbles: true })));
const type = (code: string) =>
  act(async () => {
    // Setting the value on the element itself would also update what React remembers, and the
    // input event would then count as no change. The setter of the prototype goes round that
    // memory.
    Object.getOwnPropertyDescriptor(HTMLTextAreaElement.prototype, 'value')!.set!.call(editor(), code);
    editor().dispatchEvent(new Event('input', { bubbles: true }));
  });

test('typed code outlives a refusal and a change from outside; saved code follows the record', async () => {
  await type('a{}');
  await pressSave();
  await act(() => core.request('services:update').fail());
  assert.deepEqual(shown(), ['a{}', true]);
  // The record moves to 'b{}' while 'a{}' is typed. The two differ, so the typed text stays and
  // still counts as unsaved.
  await store({ customCss: 'b{}' });
  assert.deepEqual(shown(), ['a{}', true]);

  await pressSave();
  // Now the record equals the typed text, and the editor goes back to following it. That is why
  // 'c{}' shows up at once in the next step.
  await act(() => core.request('services:update').answer(recordWith({ customCss: 'a{}' })));
  assert.deepEqual(shown(), ['a{}', false]);
  await store({ customCss: 'c{}' });
  assert.deepEqual(shown(), ['c{}', false]);
});

test('code that is not saved is still there when the settings open again, until it is discarded', async () => {
  const reopen = async () => {
    // Rendering nothing unmounts the tab, so the second render starts with fresh component state
    // and has to fetch the typed code from outside it.
    await act(async () => root.render(null));
    await act(async () => root.render(<Tab />));
  };
  await type('a{}');
  await reopen();
  assert.deepEqual(shown(), ['a{}', true]);
  const discard = [...document.querySelectorAll('button')].find(({ textContent }) => textContent === 'Buang');
  await act(async () => discard?.click());
  await reopen();
  assert.deepEqual(shown(), ['', false]);
});

test('code that is too long is neither cut nor saved', async () => {
  // One character more than the 65.536 that the message allows.
  await type('x'.repeat(65_537));
  await pressSave();
  // The full length shows that nothing was cut, and the empty list that no request went out.
  assert.deepEqual([editor().value.length, core.waiting()], [65_537, []]);
  assert.equal(document.querySelector('[role=alert]')?.textContent, 'Maksimal 65.536 karakter.');
});

test('a browser name that is no preset shows as a custom text', async () => {
  await store({ userAgent: 'firefox' });
  assert.equal(document.querySelector<HTMLInputElement>('input[aria-label="User-Agent kustom"]')?.value, 'firefox');
});

test('presets carry the running version, and a typed name must fit a header', () => {
  // The fourth preset is Edge on Windows. Of the version only the 147 is kept.
  assert.match(userAgentPresets('147.0.1.2')[3]!.value, /Chrome\/147\.0\.0\.0 Safari\/537\.36 Edg\/147\.0\.0\.0$/);
  assert.match(userAgentPresets('unknown')[0]!.value, /Chrome\/146\.0\.0\.0 /);
  // In order: blanks at the ends are trimmed away, nothing is left after trimming, 513 is one over
  // the limit, a tab inside is a control character, and é is printable but not ASCII.
  const typed = ['\tMine/1\n', ' ', 'x'.repeat(513), 'a\tb', 'Café'];
  assert.deepEqual(typed.map(userAgentProblem), [null, 'empty', 'tooLong', 'invalid', 'unsendable']);
});
