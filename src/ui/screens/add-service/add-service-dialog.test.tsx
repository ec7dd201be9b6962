// @vitest-environment happy-dom
import assert from 'node:assert/strict';
import { act } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, test } from 'vitest';
import { installManualBridge } from '../../../testing/fixtures/manual-bridge';
import { CATALOG, service } from '../../../testing/played-core/scenes';
import { closeAddService, isDialogOpen, openAddService } from '../../logic/dialogs/dialog-store';
import { useAppStore } from '../../state/store/app-store';
import { setServicesBase } from '../../state/store/services';
import { AddServiceDialog } from './add-service-dialog';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

let core: ReturnType<typeof installManualBridge>;
let root: Root;
beforeEach(async () => {
  core = installManualBridge();
  useAppStore.setState({ catalog: CATALOG, activeId: null });
  setServicesBase([service('google-calendar', 1, { name: ' calendar ' })]);
  root = createRoot(document.body.appendChild(document.createElement('div')));
  await act(async () => root.render(<AddServiceDialog />));
});
afterEach(() => act(async () => root.unmount()));

const open = (preset: string) => act(async () => openAddService(preset));
const submit = () =>
  act(async () =>
    document.querySelector('form')!.dispatchEvent(new Event('submit', { bubbles: true, cancelable: true })),
  );

test('proposes a free name and opens the new service', async () => {
  await open('google-calendar');
  await submit();
  const request = core.request('services:add');
  assert.deepEqual(request.args, [{ type: 'google-calendar', name: 'Calendar 2' }]);
  const added = service('google-calendar', 2);
  await act(() => request.answer(added));
  assert.equal(isDialogOpen('addService'), false);
  assert.deepEqual(core.request('services:activate').args, [added.id]);
});

test('a refusal leaves the form as it was, and it can be sent again', async () => {
  await open('gmail');
  await submit();
  await act(() => core.request('services:add').fail());
  assert.equal(document.querySelector('input')?.value, 'Gmail');
  await submit();
  assert.deepEqual(core.waiting(), ['services:add']);
});

test('an answer that comes late leaves another form alone', async () => {
  await open('gmail');
  await submit();
  await act(async () => closeAddService());
  await open('notion');
  await act(() => core.request('services:add').answer(service('gmail', 3)));
  assert.equal(isDialogOpen('addService'), true);
  assert.deepEqual(core.waiting(), []);
});

test('an address that is needed is asked for, and nothing is sent without it', async () => {
  await open('mattermost');
  await submit();
  assert.deepEqual(core.waiting(), []);
  assert.equal(document.querySelector('[role=alert]')?.textContent, 'Alamat wajib diisi.');
});

test('an address in the search is the address of the new service', async () => {
  await act(async () => openAddService());
  const search = document.querySelector('input')!;
  await act(async () => {
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(search, 'chat.example.org');
    search.dispatchEvent(new Event('input', { bubbles: true }));
  });
  await act(async () => document.querySelector<HTMLElement>('[role=status] + button')!.click());
  await submit();
  assert.deepEqual(core.request('services:add').args, [
    { type: 'custom', name: 'Layanan kustom', url: 'https://chat.example.org/' },
  ]);
});

test('Enter after an address that no service has leads on to a service of one’s own', async () => {
  await act(async () => openAddService());
  const search = document.querySelector('input')!;
  await act(async () => {
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(search, '127.0.0.1:60101');
    search.dispatchEvent(new Event('input', { bubbles: true }));
  });
  await act(async () => search.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true })));
  await submit();
  assert.match(JSON.stringify(core.request('services:add').args), /"url":"http:\/\/127\.0\.0\.1:60101\/"/);
});
