// @vitest-environment happy-dom
import assert from 'node:assert/strict';
import { act } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, test } from 'vitest';
import { installManualBridge } from '../../../testing/fixtures/manual-bridge';
import { service } from '../../../testing/played-core/scenes';
import { openFind, useDialogStore } from '../../logic/dialogs/dialog-store';
import { FIND_TYPING_DELAY_MS, receiveFindResult } from '../../logic/dialogs/find-result-store';
import { FindBar } from './find-bar';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

let core: ReturnType<typeof installManualBridge>;
let root: Root;
beforeEach(async () => {
  core = installManualBridge();
  root = createRoot(document.body.appendChild(document.createElement('div')));
  openFind();
  await act(async () => root.render(<FindBar service={service('whatsapp', 1)} isPageThere />));
  core.request('find:stop'); // it begins with a clean page
});
afterEach(() => act(async () => root.unmount()));

const input = () => document.querySelector('input')!;
const count = () => document.querySelector('[role=status]')!.textContent;
const pause = () => act(() => new Promise((resolve) => setTimeout(resolve, FIND_TYPING_DELAY_MS + 30)));
const receive = (requestId: number, matches: number) =>
  act(async () => receiveFindResult({ requestId, matches, activeMatchOrdinal: matches && 1, finalUpdate: true }));

async function type(text: string) {
  await act(async () => {
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(input(), text);
    input().dispatchEvent(new Event('input', { bubbles: true }));
  });
}

test('fast typing searches once, and late results of an older search are not shown', async () => {
  await type('a');
  await type('ab');
  await pause();
  const first = core.request('find:start');
  assert.deepEqual([first.args[0], core.waiting()], ['ab', []]);

  await type('abc');
  await pause();
  await act(() => core.request('find:start').answer(8));
  await act(() => first.answer(7));
  await receive(7, 5);
  assert.equal(count(), '');
  await receive(8, 2);
  assert.equal(count(), '1 dari 2');
});

test('Escape leaves the match selected; any other end clears the page', async () => {
  await type('ab');
  await act(async () => input().dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true })));
  assert.deepEqual(core.request('find:stop').args, ['keepSelection']);
  assert.equal(useDialogStore.getState().find.open, false);
  await act(async () => root.render(null));
  assert.deepEqual(core.waiting(), []);

  await act(async () => root.render(<FindBar service={service('whatsapp', 2)} isPageThere />));
  core.request('find:stop');
  await act(async () => root.render(null));
  assert.deepEqual(core.request('find:stop').args, ['clearSelection']);
});
