// An update that is ready, in the whole application. Real releases have long trials of their own.
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type LinkedApplication, startLinkedApplication } from '../desk/assisted-application';
import { type CoreDebugger, prepareCoreDebugger } from '../desk/core-debugger';
import { until } from '../desk/private-desktop';
import { CALLING_PAGE } from '../fixtures/calling-site';
import { startSite, type TestSite } from '../fixtures/test-sites';

const CALLS = { id: 'notion-000003', type: 'notion', name: 'Calls' };

let site: TestSite;
let desk: LinkedApplication;
let core: CoreDebugger;

beforeAll(async () => {
  site = await startSite('Calls', `${CALLING_PAGE}<script>onclick = () => open('/call');</script>`);
  core = await prepareCoreDebugger();
  desk = await startLinkedApplication({
    environment: {
      ...core.environment,
      HV_TEST_UPDATE_FEED_URL: 'http://127.0.0.1:9/', // where nothing is
      HV_TEST_IDLE_S: '3600',
    },
    others: [{ ...CALLS, url: site.url }],
    browserSwitches: ['--autoplay-policy=no-user-gesture-required'],
  });
});
afterAll(async () => {
  await desk?.stop();
  await site?.stop();
});

const inCore = <Value>(code: string) => core.evaluate<Value>(desk.app.processId(), code);
const updater = <Value>(call: string) => inCore<Value>(`__hvUpdaterTest.${call}`);
const isHeard = () => inCore<boolean>('__hvCoreTest.core.views.isAnyAudible()');

test('one click installs it, and when that fails the application goes on', async () => {
  const { ui } = desk.app;
  await updater('simulateDownloaded("0.6.0")');
  await ui.getByRole('button', { name: 'Install version 0.6.0 and restart the app' }).click();
  await ui.getByText('The update failed. Please try again later.').waitFor();
  expect(await updater('installs()')).toBe(1);
});

test('the dashboard has it installed after a countdown, when nobody is there or talks', {
  timeout: 120_000,
}, async () => {
  const { ui, server, pages, pageOf, xdotool } = desk.app;
  await desk.invoke('services:activate', CALLS.id);
  await (await pageOf(CALLS.id)).getByRole('heading', { name: 'Chats' }).waitFor();
  await xdotool('mousemove', 800, 600, 'click', 1); // only a person opens windows
  const call = await until(async () => (await pages()).find((page) => page.url().endsWith('/call')), 'the call');
  await call.evaluate('startTone()');
  await expect.poll(isHeard).toBe(true);

  await updater('simulateDownloaded("0.6.1")');
  const answer = await server.command('app.update', { origin: 'web', payload: { install: 'when_idle' } });
  expect(answer).toMatchObject({ result: { state: 'ready', version: '0.6.1', install: 'when_idle' } });
  expect(await desk.invoke('updates:status')).toMatchObject({ remoteRequest: { countdownUntil: null } });
  await call.close();
  await ui.getByText('Update 0.6.1 installs in').waitFor({ timeout: 45_000 });
  await expect.poll(() => updater('installs()'), { timeout: 45_000 }).toBe(2);
});
