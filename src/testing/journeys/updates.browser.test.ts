// An update that is ready, in the whole application. Real releases have long trials of their own.
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type LinkedApplication, startLinkedApplication } from '../desk/assisted-application';
import { type CoreDebugger, prepareCoreDebugger } from '../desk/core-debugger';

let desk: LinkedApplication;
let core: CoreDebugger;

beforeAll(async () => {
  core = await prepareCoreDebugger();
  // The tests share this one application. The idle time of an hour makes it believe that nobody is
  // there, which the countdown needs.
  desk = await startLinkedApplication({
    environment: {
      ...core.environment,
      HV_TEST_UPDATE_FEED_URL: 'http://127.0.0.1:9/', // where nothing is
      HV_TEST_IDLE_S: '3600',
    },
  });
});
afterAll(() => desk?.stop());

/**
 * Runs the call inside the application's core process. The process id is asked for anew each time.
 */
const updater = <Value>(call: string) => core.evaluate<Value>(desk.app.processId(), `__hvUpdaterTest.${call}`);

test('one click installs it, and when that fails the application goes on', async () => {
  const { ui, log } = desk.app;
  await updater('simulateDownloaded("0.6.0")');
  await ui.getByRole('button', { name: 'Install version 0.6.0 and restart the app' }).click();
  // The log says in Indonesian that the application keeps running.
  await expect.poll(log, { timeout: 10_000 }).toContain('aplikasi tetap berjalan');
  await ui.getByText('Something went wrong. The update failed.').waitFor(); // where the person clicked
  expect(await updater('installs()')).toBe(1);
});

test('the dashboard has it installed after a countdown, when nobody is there', { timeout: 90_000 }, async () => {
  const { ui, server } = desk.app;
  await updater('simulateDownloaded("0.6.1")');
  // The answer is `ready` at once; the countdown only begins then, and the poll below waits for
  // its end.
  const answer = await server.command('app.update', { origin: 'web', payload: { install: 'when_idle' } });
  expect(answer).toMatchObject({ result: { state: 'ready', version: '0.6.1', install: 'when_idle' } });
  await ui.getByText('Update 0.6.1 installs in').first().waitFor();
  // Two, because the count goes on from the one installation of the test before. This test
  // therefore does not pass alone.
  await expect.poll(() => updater('installs()'), { timeout: 45_000 }).toBe(2);
});
