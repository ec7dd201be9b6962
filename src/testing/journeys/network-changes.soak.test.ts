// What changes in an office's network while the application runs, with services open.
import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { prepareApplication } from '../desk/application';
import { inOwnNetwork } from '../desk/own-network';
import { invoke } from '../desk/two-applications';
import { joinOfficeNetwork, OFFICE_SITE } from '../fixtures/network/office-network';
import { soon } from './network-steps';

const PROXY = 'proxy.office.test';
const PROFILES = [
  { name: 'Web', type: 'http', host: PROXY, port: 3128 },
  { name: 'Address', type: 'http', host: '10.9.8.1', port: 3128 },
  { name: 'Socks', type: 'socks5', host: PROXY, port: 1080 },
] as const;

inOwnNetwork('src/testing/journeys/network-changes.soak.test.ts', () => {
  let network: Awaited<ReturnType<typeof joinOfficeNetwork>>;
  beforeAll(async () => {
    network = await joinOfficeNetwork();
  }, 60_000);
  afterAll(() => network?.stop());

  async function start(environment: NodeJS.ProcessEnv = {}) {
    const app = await prepareApplication();
    onTestFinished(app.stop);
    const home = app.environment['HOME']!;
    network.trustOffice(home);
    Object.assign(app.environment, environment, { HV_IT_CA: network.authorityFile });
    const write = (name: string, text: string) => {
      mkdirSync(dirname(join(home, name)), { recursive: true });
      writeFileSync(join(home, name), text);
    };
    /** Answers its page. */
    async function open(name: string, url: string, networkProfileId: string | null = null) {
      const service = { type: 'custom', name, url, networkProfileId };
      const { id } = await invoke<{ id: string }>(app, 'services:add', service);
      const tab = app.ui.getByTestId('sidebar').getByRole('tab', { name: new RegExp(`^${name}`) });
      await tab.first().dispatchEvent('click');
      const page = () => app.pageOf(id);
      await soon(async () => (await page()).title()).toBe('Reached');
      return page;
    }
    return { app, write, open };
  }

  test('a short loss of the network takes away nothing that was typed behind a profile', {
    timeout: 240_000,
  }, async () => {
    const { app, open } = await start();
    await app.start();
    const pages: Array<Awaited<ReturnType<typeof open>>> = [];
    for (const profile of PROFILES) {
      const { id } = await invoke<{ id: string }>(app, 'network:create', profile);
      const page = await open(profile.name, `https://${OFFICE_SITE}/`, id);
      await (await page()).evaluate(
        `typed = 'Dear all'; void setInterval(() => fetch('/asker').then(() => came = Date.now()), 500)`,
      );
      pages.push(page);
    }
    network.unplug();
    await pause(8_000);
    network.plugIn();
    const backAt = Date.now();
    for (const page of pages) {
      await soon(async () => (await page()).evaluate('came')).toBeGreaterThan(backAt);
    }
    await pause(15_000);
    const read = async (page: (typeof pages)[0]) => (await page()).evaluate('globalThis.typed');
    expect(await Promise.all(pages.map(read))).toEqual(PROFILES.map(() => 'Dear all'));
  });

  test('open services go over to a proxy that the computer is given', { timeout: 180_000 }, async () => {
    const { app, open, write } = await start({ XDG_CURRENT_DESKTOP: 'KDE', KDE_SESSION_VERSION: '6' });
    const set = (settings: string) => write('.config/kioslaverc', `[Proxy Settings]\n${settings}\n`);
    set('ProxyType=0');
    await app.start();
    const page = await open('Intern', 'https://intern.office.test/');
    const asker = async () => (await page()).evaluate(`fetch('/asker').then((answer) => answer.text(), String)`);
    expect(await asker()).toContain('10.9.8.7');
    set(`ProxyType=1\nhttpsProxy=http://${PROXY} 3128`);
    await soon(asker).toMatch(/10\.9\.8\.1$/);
  });

  test('who searches for a proxy script finds none in a page that answers in its place', {
    timeout: 180_000,
  }, async () => {
    const { app, open, write } = await start({ XDG_CURRENT_DESKTOP: 'KDE', KDE_SESSION_VERSION: '6' });
    write('.config/kioslaverc', '[Proxy Settings]\nProxyType=3\n');
    network.change({ hasScript: false });
    onTestFinished(() => network.change({ hasScript: true }));
    await app.start();
    await open('Intern', 'https://intern.office.test/');
  });

  test('new names are found soon after the encrypted name server was cut off', { timeout: 180_000 }, async () => {
    const { app, open } = await start({ https_proxy: `${PROXY}:3128` });
    await app.start();
    await invoke(app, 'network:create', PROFILES[0]);
    await soon(app.log).toContain('DNS terenkripsi ketat aktif');
    await open('Intern', 'http://intern.office.test/');
    network.change({ hasNameServer: false });
    onTestFinished(() => network.change({ hasNameServer: true }));
    await open('New', 'http://new.office.test/');
  });
});
