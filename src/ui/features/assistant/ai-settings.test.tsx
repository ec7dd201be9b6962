// @vitest-environment happy-dom
import assert from 'node:assert/strict';
import { act } from 'react';
import { test } from 'vitest';
import { hasButton, press, screenText, showScreen, typeText } from '../../../testing/fixtures/shown-screen';
import { CONNECTED_HUB } from '../../../testing/played-core/online-records';
import { CATALOG, service } from '../../../testing/played-core/scenes';
import { useAppStore } from '../../state/store/app-store';
import { setServicesBase } from '../../state/store/services';
import { AiPermissionsTable } from './ai-page/ai-permissions';
import { AiLimitsSection } from './ai-page/ai-send-limits';
import { AiSettingsPage } from './ai-page/ai-settings-page';
import { ConnectionCard } from './ai-page/connection-card';
import { ServiceAiTab } from './service-tab/service-ai-tab';

useAppStore.setState({ catalog: CATALOG });

test('a refused code stays in its field; an accepted one leads to the review of old permissions', async () => {
  setServicesBase([service('whatsapp', 1, { ai: { read: true, send: false } }), service('telegram', 2)]);
  const core = await showScreen(AiSettingsPage);
  await typeText('abcde fghj');
  assert.equal(hasButton('Connect'), false);
  const field = await typeText('abcde fghjk');
  await press('Connect');
  const request = core.request('hub:pair');
  assert.deepEqual(request.args, ['ABCDE-FGHJK']);
  await act(() => request.fail('No route'));
  assert.match(screenText(), /The Halvana server at .*No route/);
  assert.equal(field.value, 'ABCDE-FGHJK');

  await press('Connect');
  await act(async () => useAppStore.setState({ hub: CONNECTED_HUB })); // the link tells before the request answers
  await act(() => core.request('hub:pair').answer({ ok: true, device: CONNECTED_HUB.device }));
  assert.match(screenText(), /Connected as Laptop Sari.*Review them first. WhatsAppSend:/);
  await press('Done');
  assert.ok(hasButton('Unpair'));
});

test('where the server has moved, the page has its new address for the assistants', async () => {
  const movedTo = 'http://127.0.0.1:61001/mcp';
  useAppStore.setState({ hub: { ...CONNECTED_HUB, movedTo } });
  await showScreen(AiSettingsPage);
  assert.match(screenText(), /The address for assistants has changed/);
  assert.ok(screenText().includes(movedTo));
});

test('only a link that is lost or taken offers a way back', async () => {
  await showScreen(ConnectionCard);
  const offered = [];
  for (const connection of ['connected', 'disconnected', 'replaced'] as const) {
    await act(async () => useAppStore.setState({ hub: { ...CONNECTED_HUB, connection } }));
    offered.push(['Reconnect', 'Take over here'].filter(hasButton));
  }
  assert.deepEqual(offered, [[], ['Reconnect'], ['Take over here']]);
});

for (const [typed, stored] of [
  ['0', 1],
  ['99999', 1_000],
  ['-0a07', 7],
  ['', 120],
] as const) {
  test(`an hourly limit of "${typed}" is ${stored}, also when the page is left at once`, async () => {
    useAppStore.setState(({ settingsBase }) => ({ settings: settingsBase, settingsPending: [] }));
    const { leave } = await showScreen(AiLimitsSection);
    await typeText(typed);
    await leave();
    assert.equal(useAppStore.getState().settings.ai.sendPerHour, stored);
  });
}

test('sending can be taken back where it is no longer supported, and comes back when that is refused', async () => {
  const gmail = service('gmail', 1, { ai: { read: true, send: true } });
  setServicesBase([gmail]);
  const core = await showScreen(AiPermissionsTable);
  await press('Send · Gmail');
  const request = core.request('services:update');
  assert.deepEqual(request.args, [gmail.id, { ai: { read: true, send: false } }]);
  assert.match(screenText(), /Not supported yet/);
  await act(() => request.fail());
  assert.ok(hasButton('Send · Gmail'));
});

test('the dashboard’s permissions are apart from the assistant’s', async () => {
  const gmail = service('gmail', 1, { ai: { read: false, send: true } });
  setServicesBase([gmail]);
  const core = await showScreen(() => <ServiceAiTab service={gmail} />);
  const switches = document.querySelectorAll<HTMLElement>('[role=switch]');
  assert.equal(switches.length, 3);
  await act(async () => switches[2]!.click());
  assert.deepEqual(core.request('services:update').args, [gmail.id, { web: { read: true, send: false } }]);
});
