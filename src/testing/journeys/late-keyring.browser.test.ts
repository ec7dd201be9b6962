// Sign-ins on a desktop whose keyring is missing at first, and locked later.
import { expect, onTestFinished, test } from 'vitest';
import type { UiBridge } from '../../shared/bridge/ui-bridge';
import { startApplication } from '../desk/application';
import { until } from '../desk/private-desktop';
import { startSite } from '../fixtures/test-sites';

test('the sign-in is kept once a keyring comes, and comes back when that is opened late', async () => {
  const app = await startApplication({ server: 'own', hasKeyring: false, environment: { HV_TEST_ACCOUNT_GATE: '1' } });
  onTestFinished(app.stop);
  const ask = (request: 'account:status' | 'account:refresh') =>
    app.ui.evaluate((name) => (window as unknown as { hv: UiBridge }).hv.invoke(name), request);
  const links = () => app.server.server.hub.links.list().length;

  await app.ui.getByRole('button', { name: 'Sign in with your browser' }).click();
  await expect
    .poll(() => ask('account:status'), { timeout: 30_000 })
    .toMatchObject({ phase: 'signed_in', lastSyncedAt: expect.any(String), error: { code: 'secure_storage' } });
  expect(links()).toBe(0);

  await app.desktop.startKeyring();
  expect(await ask('account:refresh')).toMatchObject({ error: null });
  await expect.poll(links, { timeout: 30_000 }).toBe(1);
  await app.quit();

  await app.desktop.lockKeyring();
  await app.start();
  await app.ui.getByText('Secure storage unavailable').waitFor();
  await app.desktop.unlockKeyring();
  expect(await ask('account:refresh')).toMatchObject({ phase: 'signed_in', error: null });
  await expect.poll(links, { timeout: 30_000 }).toBe(1);
});

test('a keyring that stays locked costs no sign-in unasked', async () => {
  const site = await startSite('Mail');
  onTestFinished(site.stop);
  const services = [{ id: 'custom-00000a', type: 'custom', url: site.url } as const];
  const app = await startApplication({ services, isAttached: false });
  onTestFinished(app.stop);
  await until(() => site.loads.length === 1, 'the first visit');
  await app.quit();

  await app.desktop.lockKeyring();
  const { ended } = app.launch();
  await app.xdotool('windowfocus', '--sync', await app.findWindow('Your keyring is not open'), 'key', 'Return');
  expect(await ended).toBe(0);
  await app.desktop.unlockKeyring();
  await app.start();
  await until(() => site.loads.length === 2, 'the next visit');
  expect(site.cookies).toEqual([undefined, 'visitor=Mail-1']);
});
