// Network profiles in the whole application, against real proxies: what sites see, and that nothing arrives directly.
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Application, startApplication } from '../desk/application';
import { checkScreen } from '../desk/try-page';
import { invoke } from '../desk/two-applications';
import {
  type Microsocks,
  PROXY_LOGIN,
  type Squid,
  startMicrosocks,
  startSquid,
} from '../fixtures/network/real-proxies';
import { startWitnessSite, type WitnessSite } from '../fixtures/network/witness-site';
import { networkSteps, soon } from './network-steps';

let app: Application;
let site: WitnessSite;
let squid: Squid;
let socks: Microsocks;
beforeAll(async () => {
  [site, squid, socks] = await Promise.all([startWitnessSite(), startSquid(), startMicrosocks()]);
  const services = [{ id: 'custom-00000a', type: 'custom', name: 'Shop', url: site.urlOf('shop') }];
  const environment = { ...site.environment, HV_NO_WARMUP: '1' };
  app = await startApplication({ services, settings: { session: { lastServiceId: null } }, environment });
});
afterAll(() => Promise.all([app?.stop(), site?.stop(), squid?.stop(), socks?.stop()]));

const use = (role: 'button' | 'tab', name: string | RegExp) =>
  app.ui.getByRole(role, { name, exact: true }).last().press('Enter');

async function check(screen: string) {
  await checkScreen(app.ui, screen, ['[role=dialog]']);
  const folder = process.env['HV_PICTURES'];
  if (folder) writeFileSync(join(folder, `${screen}.png`), await app.picture());
}

test('a pasted proxy is tested and given to a service, whose site then sees nothing else', async () => {
  const { addressesAt, allWaysTaken } = networkSteps(app, site);
  const { username, password } = PROXY_LOGIN;
  await app.ui.getByTestId('sidebar-settings').click();
  await use('tab', 'Network');
  await use('button', 'Add profile');
  const editor = app.ui.getByTestId('profile-editor');
  await editor.getByLabel('Profile name').fill('Office');
  await editor.getByLabel('Paste a proxy address').fill(`http://${username}:${password}@127.0.0.1:${squid.port}`);
  await use('button', 'Fill in');
  await use('button', 'Test connection');
  await editor.getByText(squid.seenAs).waitFor();
  await editor.getByRole('checkbox', { name: 'Shop' }).press('Space');
  await check('editor');
  await use('button', 'Create profile');
  await editor.waitFor({ state: 'detached' });
  await app.ui.getByText('Used by 1 service').waitFor();
  await check('network');

  const { id, name, type } = app
    .readJson('network.json')
    .profiles.find((one: { name: string }) => one.name === 'Office');
  await invoke(app, 'network:update', id, { name, type, timezone: 'Asia/Tokyo', acceptLanguage: 'ja-JP,ja' });
  await app.ui.getByTestId('settings').getByRole('tab', { name: 'Network' }).press('Escape');
  await app.ui.getByTestId('settings').waitFor({ state: 'detached' });
  await app.ui.getByTestId('sidebar').getByRole('tab', { name: /^Shop/ }).first().dispatchEvent('click');
  await allWaysTaken('shop');

  // Playwright lets a worker run before the host has told it its region.
  const visits = site.visitsTo('shop').filter(({ what }) => !what.includes('worker'));
  expect(addressesAt('shop')).toEqual([squid.seenAs]);
  expect(visits.filter(({ sees }) => sees !== null && sees !== 'Asia/Tokyo+ja-JP')).toEqual([]);
  expect(visits.filter(({ language }) => !language?.startsWith('ja-JP'))).toEqual([]);
  const stored = ['network.json', 'network-secrets.bin'].map((file) =>
    readFileSync(join(app.userData, file), 'latin1'),
  );
  expect([app.log(), ...stored, JSON.stringify(await invoke(app, 'network:list'))].join()).not.toContain(password);
});

test('a service stays closed while its proxy refuses, is dead or is deleted, and comes back when it can', async () => {
  const { create, open, addressesAt, loadsAt, statusOf } = networkSteps(app, site);
  const input = { name: 'Abroad', type: 'socks5', host: '127.0.0.1', port: socks.port, ...PROXY_LOGIN } as const;
  const { id } = await create({ ...input, password: 'wrong' });
  const serviceId = await open('abroad', id);
  await app.ui
    .getByRole('main')
    .getByText(/password/)
    .first()
    .waitFor();
  expect(addressesAt('abroad')).toEqual([]);

  await invoke(app, 'network:update', id, input);
  await soon(() => loadsAt('abroad')).toBeGreaterThan(0);

  await socks.kill();
  const changed = await startMicrosocks({ port: socks.port, login: { ...PROXY_LOGIN, password: 'changed' } });
  for (const code of ['auth', 'unreachable']) {
    await invoke(app, 'services:reload', serviceId);
    await soon(() => statusOf(id)).toMatchObject({ error: { code } });
    const before = loadsAt('abroad');
    await changed.kill();
    await socks.revive();
    await soon(() => loadsAt('abroad')).toBeGreaterThan(before);
    await socks.kill();
  }
  await socks.revive();

  await invoke(app, 'network:remove', id);
  await app.ui.getByRole('main').getByText('Profile not found').first().waitFor();
  expect(addressesAt('abroad')).toEqual([socks.seenAs]);
});
