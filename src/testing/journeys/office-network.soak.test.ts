// Where only a proxy leads out, as in many companies: what a plain browser reaches by the computer's own settings, a
// service reaches too, and nothing takes another road.
import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { prepareApplication } from '../desk/application';
import { inOwnNetwork } from '../desk/own-network';
import { launchPlainBrowser } from '../desk/plain-browser';
import { invoke } from '../desk/two-applications';
import { joinOfficeNetwork, OFFICE_LOGIN, OFFICE_SITE } from '../fixtures/network/office-network';

const PROXY = 'proxy.office.test';
const LOGIN = `${OFFICE_LOGIN.user}:${OFFICE_LOGIN.password}@`;
const SITE = `https://${OFFICE_SITE}/`;

type Computer = { environment?: NodeJS.ProcessEnv; files?: Record<string, string> };
const variables = (environment: NodeJS.ProcessEnv): Computer => ({ environment });
const gnome = (settings: string, environment?: NodeJS.ProcessEnv): Computer => ({
  environment: { XDG_CURRENT_DESKTOP: 'GNOME', GSETTINGS_BACKEND: 'keyfile', ...environment },
  files: { '.config/glib-2.0/settings/keyfile': settings },
});
const gnomeScript = (name: string) =>
  gnome(`[system/proxy]\nmode='auto'\nautoconfig-url='http://${PROXY}:8080/${name}'\n`);
const GNOME_BY_HAND = `[system/proxy]\nmode='manual'\n[system/proxy/https]\nhost='${PROXY}'\nport=3128\n`;
const kde = (settings: string): Computer => ({
  environment: { XDG_CURRENT_DESKTOP: 'KDE', KDE_SESSION_VERSION: '6' },
  files: { '.config/kioslaverc': `[Proxy Settings]\n${settings}\n` },
});
const SLOW_GSETTINGS = '#!/bin/sh\nsleep 6\nexec /usr/bin/gsettings "$@"\n';

const REACHED = 'Reached';
const CASES: Array<[name: string, computer: Computer, shown: string, plainBrowser?: string, address?: string]> = [
  ['a proxy in the environment', variables({ https_proxy: `${PROXY}:3128` }), REACHED],
  ['one for plain requests', variables({ http_proxy: `${PROXY}:3128` }), REACHED, REACHED, `http://${OFFICE_SITE}/`],
  ['one with a login', variables({ https_proxy: `http://${LOGIN}${PROXY}:3129` }), REACHED, ''],
  ['one that looks names up', variables({ all_proxy: `socks5h://${LOGIN}${PROXY}:1081` }), REACHED, ''],
  ['one that wants a login', variables({ https_proxy: `${PROXY}:3129` }), 'This computer’s proxy wants a login', ''],
  ['a dead one', variables({ https_proxy: `${PROXY}:1` }), 'This computer’s proxy didn’t lead there', ''],
  ['a malformed one', variables({ https_proxy: 'sock://x:y' }), 'This computer’s proxy settings can’t be used', ''],
  ['GNOME', gnome(GNOME_BY_HAND), REACHED],
  [
    'GNOME, with settings that are read slowly',
    { ...gnome(GNOME_BY_HAND), files: { ...gnome(GNOME_BY_HAND).files, 'slow/gsettings': SLOW_GSETTINGS } },
    REACHED,
  ],
  ['the script that GNOME names', gnomeScript('good.pac'), REACHED],
  ['a script that is searched for', gnome("[system/proxy]\nmode='auto'\n"), REACHED],
  ['a broken script', gnomeScript('broken.pac'), 'This computer’s proxy script doesn’t work', ''],
  ['an endless script', gnomeScript('endless.pac'), 'This computer’s proxy script doesn’t work', ''],
  ['a script that never comes', gnomeScript('silent.pac'), 'This computer’s proxy script doesn’t work', ''],
  ['KDE', kde(`ProxyType=1\nhttpsProxy=http://${PROXY} 3128`), REACHED],
  ['the script that KDE names', kde(`ProxyType=2\nProxy Config Script=http://${PROXY}:8080/good.pac`), REACHED],
];

inOwnNetwork('src/testing/journeys/office-network.soak.test.ts', () => {
  let network: Awaited<ReturnType<typeof joinOfficeNetwork>>;
  beforeAll(async () => {
    network = await joinOfficeNetwork();
  }, 60_000);
  afterAll(() => network?.stop());

  test.each(CASES)('%s', { timeout: 180_000 }, async (_, computer, shown, inPlainBrowser = shown, address = SITE) => {
    const app = await prepareApplication({
      services: [{ id: 'custom-00000a', type: 'custom', name: 'Site', url: address }],
    });
    onTestFinished(app.stop);
    const home = app.environment['HOME']!;
    network.trustOffice(home);
    for (const [name, text] of Object.entries(computer.files ?? {})) {
      mkdirSync(dirname(join(home, name)), { recursive: true });
      writeFileSync(join(home, name), text, { mode: 0o755 });
    }
    Object.assign(app.environment, computer.environment, { PATH: `${home}/slow:${app.environment['PATH']}` });

    const plain = await launchPlainBrowser([], app.environment);
    const tab = await plain.newPage();
    await tab.goto(address, { timeout: 15_000 }).catch(() => {});
    expect((await tab.title()) === REACHED, 'in the plain browser').toBe(inPlainBrowser === REACHED);
    await plain.close();
    network.takeSent();

    await app.start();
    if (shown === REACHED) {
      const page = await app.pageOf('custom-00000a');
      await expect.poll(() => page.title(), { timeout: 60_000 }).toBe(shown);
    } else await app.ui.getByText(shown).waitFor({ timeout: 60_000 });
    expect(network.takeSent()).toEqual([]);
  });

  test("the company's own site opens beside a network profile", { timeout: 180_000 }, async () => {
    const app = await prepareApplication();
    onTestFinished(app.stop);
    Object.assign(app.environment, { https_proxy: `${PROXY}:3128`, HV_IT_CA: network.authorityFile });
    network.takeSent();
    await app.start();
    await invoke(app, 'network:create', { name: 'Tor', type: 'socks5', host: PROXY, port: 1080 });
    await expect.poll(app.log, { timeout: 30_000 }).toContain('DNS terenkripsi ketat aktif');

    const address = 'http://intern.office.test/';
    const service = { type: 'custom', name: 'Intern', url: address, networkProfileId: null };
    const { id } = await invoke<{ id: string }>(app, 'services:add', service);
    await app.ui
      .getByTestId('sidebar')
      .getByRole('tab', { name: /^Intern/ })
      .first()
      .dispatchEvent('click');
    const page = await app.pageOf(id);
    await expect.poll(() => page.title(), { timeout: 60_000 }).toBe(REACHED);
    expect(network.askedInSecret).toContain('intern.office.test');
    expect(network.takeSent()).toEqual([]);
  });
});
