// A sign-in on a desktop whose keyring is missing at first, and locked later.
import { expect, onTestFinished, test } from 'vitest';
import type { UiBridge } from '../../shared/bridge/ui-bridge';
import { startApplication } from '../desk/application';

const KEYRING = { service: 'org.freedesktop.secrets', path: '/org/freedesktop/secrets' };
const COLLECTION = `${KEYRING.path}/collection/login`;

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

  const bus = await app.desktop.connect();
  const service = { ...KEYRING, interface: 'org.freedesktop.Secret.Service' };
  await bus.call({ ...service, member: 'Lock', signature: 'ao', args: [[COLLECTION]] });
  await app.start();
  await app.ui.getByText('Secure storage unavailable').waitFor();

  // As the keyring's own window does when it is given the password.
  const [, session] = await bus.call({
    ...service,
    member: 'OpenSession',
    signature: 'sv',
    args: ['plain', ['s', '']],
  });
  await bus.call({
    ...KEYRING,
    interface: 'org.gnome.keyring.InternalUnsupportedGuiltRiddenInterface',
    member: 'UnlockWithMasterPassword',
    signature: 'o(oayays)',
    args: [COLLECTION, [session, Buffer.alloc(0), Buffer.from('password'), 'text/plain']],
  });
  expect(await ask('account:refresh')).toMatchObject({ phase: 'signed_in', error: null });
  await expect.poll(links, { timeout: 30_000 }).toBe(1);
});
