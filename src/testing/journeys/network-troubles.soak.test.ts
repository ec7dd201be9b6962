// The longer roads of the network profiles: every type, a killed tunnel, calls, damaged files and no keyring.
import { execFileSync } from 'node:child_process';
import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Application, startApplication } from '../desk/application';
import { invoke } from '../desk/two-applications';
import {
  type Microsocks,
  PROXY_LOGIN,
  type Squid,
  startMicrosocks,
  startSquid,
} from '../fixtures/network/real-proxies';
import { buildTunnelCommand, canHavePeer, startWireguardPeer } from '../fixtures/network/wireguard-peer';
import { startWitnessSite, type Visit, type WitnessSite } from '../fixtures/network/witness-site';
import { networkSteps, soon } from './network-steps';

let app: Application;
let site: WitnessSite;
let squid: Squid;
let socks: Microsocks;
beforeAll(async () => {
  buildTunnelCommand();
  [site, squid, socks] = await Promise.all([startWitnessSite(), startSquid(), startMicrosocks({ login: null })]);
  const environment = { ...site.environment, HV_IT_CA: squid.certificate.certFile, HV_NO_WARMUP: '1' };
  const services = [{ id: 'custom-00000a', type: 'custom', name: 'First', url: site.urlOf('first') }];
  app = await startApplication({ services, environment });
}, 200_000);
afterAll(() => Promise.all([app?.stop(), site?.stop(), squid?.stop(), socks?.stop()]));

const REGION = { timezone: 'Asia/Tokyo', acceptLanguage: 'ja-JP,ja' };
const openSocks = () => ({ name: 'Open', type: 'socks5', host: '127.0.0.1', port: socks.port, ...REGION }) as const;

const isElsewhere = ({ sees, language }: Visit) =>
  (sees !== null && sees !== 'Asia/Tokyo+ja-JP') || !language?.startsWith('ja-JP');

/** Answers the service. */
async function walkAllWays(folder: string, profileId: string, seenAs: string) {
  const { open, allWaysTaken, addressesAt } = networkSteps(app, site);
  expect(await invoke(app, 'network:test', profileId)).toMatchObject({ ok: true, ip: seenAs });
  const id = await open(folder, profileId);
  await allWaysTaken(folder);
  expect(addressesAt(folder)).toEqual([seenAs]);
  // Playwright lets a worker run before the host has told it its region.
  expect(site.visitsTo(folder).filter((visit) => !visit.what.includes('worker') && isElsewhere(visit))).toEqual([]);
  return id;
}

test('an HTTPS proxy carries everything, and its service waits while it is dead', async () => {
  const { create, statusOf, loadsAt, addressesAt } = networkSteps(app, site);
  const { id } = await create({
    name: 'Safe',
    type: 'https',
    host: 'localhost',
    port: squid.tlsPort,
    ...PROXY_LOGIN,
    ...REGION,
  });
  const serviceId = await walkAllWays('safe', id, squid.seenAs);
  const page = await app.pageOf(serviceId);
  await page.evaluate('void setInterval(() => fetch("tick").catch(() => {}), 500)');
  await squid.kill();
  await soon(() => statusOf(id)).toMatchObject({ error: { code: 'unreachable' } });
  const before = loadsAt('safe');
  await squid.revive();
  await soon(() => loadsAt('safe')).toBeGreaterThan(before);
  expect(addressesAt('safe')).toEqual([squid.seenAs]);
});

test.skipIf(!canHavePeer())('a tunnel carries everything, and is started again when it is killed', async () => {
  const { create, statusOf, asked, addressesAt } = networkSteps(app, site);
  const peer = await startWireguardPeer();
  try {
    await peer.passOn(site.port);
    const { id } = await create({ name: 'VPN', type: 'wireguard', wireguardConfig: peer.config, ...REGION });
    const page = await app.pageOf(await walkAllWays('tunnel', id, peer.seenAs));
    const commandLines = execFileSync('ps', ['-eww', '-o', 'args'], { encoding: 'utf8' });

    await page.evaluate('void setInterval(() => fetch("tick").catch(() => {}), 50)');
    process.kill(Number(execFileSync('pgrep', ['-P', String(app.processId()), 'hv-tunnel'])), 'SIGKILL');
    await soon(app.log).toContain('endpoint profil dimulai ulang');
    const before = asked('tunnel').length;
    await soon(() => asked('tunnel').length).toBeGreaterThan(before);
    await soon(() => statusOf(id)).toMatchObject({ state: 'ready' });
    expect(addressesAt('tunnel')).toEqual([peer.seenAs]);

    const told = JSON.stringify([await invoke(app, 'network:list'), await statusOf(id)]);
    const seen = [app.log(), readFileSync(join(app.userData, 'network.json')), commandLines, told].join();
    expect(peer.secrets.filter((secret) => seen.includes(secret))).toEqual([]);
  } finally {
    await peer.stop();
  }
});

test.skipIf(!canHavePeer())(
  'a tunnel that keeps dying is paused, and starts again when the person tries again',
  async () => {
    const { create, open, loadsAt, statusOf, addressesAt } = networkSteps(app, site);
    const peer = await startWireguardPeer();
    try {
      await peer.passOn(site.port);
      const { id } = await create({ name: 'Shaky', type: 'wireguard', wireguardConfig: peer.config });
      const serviceId = await open('shaky', id);
      await soon(() => loadsAt('shaky')).toBe(1);
      // The newest: another profile's tunnel may still be there.
      const tunnelOf = () => execFileSync('pgrep', ['-nP', String(app.processId()), 'hv-tunnel'], { encoding: 'utf8' });
      for (let crash = 1; crash <= 5; crash++) {
        await soon(() => statusOf(id)).toMatchObject({ state: 'ready' });
        process.kill(Number(tunnelOf()), 'SIGKILL');
        await soon(() => statusOf(id)).toMatchObject({ state: 'error' });
      }
      await (await app.pageOf(serviceId)).evaluate('void setTimeout(() => location.reload())');
      const panel = app.ui.getByRole('main');
      await panel.getByText(/kept stopping.*Reload the service/).waitFor();
      await panel.getByText('Retrying in').waitFor();
      await panel.getByRole('button', { name: 'Try now' }).click();
      await soon(() => loadsAt('shaky')).toBe(2);
      expect(addressesAt('shaky')).toEqual([peer.seenAs]);
    } finally {
      await peer.stop();
    }
  },
);

test('a call sends UDP past the proxy only while the protection is off', async () => {
  const { create } = networkSteps(app, site);
  const serviceId = await walkAllWays('calls', (await create(openSocks())).id, socks.seenAs);
  const server = createSocket('udp4');
  await once(server.bind(0, '127.0.0.1'), 'listening');
  let packets = 0;
  server.on('message', () => packets++);
  const call = `(async () => {
    const call = new RTCPeerConnection({ iceServers: [{ urls: 'stun:127.0.0.1:${server.address().port}' }] });
    call.createDataChannel('');
    await call.setLocalDescription();
    await new Promise((done) => setTimeout(done, 1500));
  })()`;
  const callFromPage = async () => (await app.pageOf(serviceId)).evaluate(call);
  await callFromPage();
  expect(packets).toBe(0);
  await invoke(app, 'settings:update', { privacy: { webrtcProtection: false } });
  await invoke(app, 'services:reload', serviceId); // a page keeps the rule that it was made with
  await soon(() => callFromPage().then(() => packets)).toBeGreaterThan(0);
  server.close();
});

test('a download and a popup take the route too, and the page goes on', async () => {
  const { create, open, allWaysTaken, asked, addressesAt, loadsAt } = networkSteps(app, site);
  await open('clicks', (await create(openSocks())).id);
  await allWaysTaken('clicks');
  // Once more with nothing attached: Playwright holds a new window back, and its opener with it.
  await app.quit();
  const { HV_BROWSER } = app.environment;
  const [loads, visits] = [loadsAt('clicks'), asked('clicks').length];
  app.environment['HV_BROWSER'] = undefined;
  app.launch();
  app.environment['HV_BROWSER'] = HV_BROWSER;
  await soon(() => loadsAt('clicks')).toBeGreaterThan(loads);
  const clickUntil = (what: string, y: number) =>
    expect
      .poll(() => app.xdotool('mousemove', 700, y, 'click', 1).then(() => asked('clicks')), { interval: 2_000 })
      .toContain(what);
  await clickUntil('file', 250);
  await clickUntil('popup', 600);
  await soon(() => asked('clicks')).toContain('opener-sees');
  expect(addressesAt('clicks')).toEqual([socks.seenAs]);
  // The browser asks for a service worker's script by itself, in its own languages.
  const since = site.visitsTo('clicks').slice(visits);
  expect(since.filter((visit) => visit.what !== 'service-worker' && isElsewhere(visit))).toEqual([]);
  await app.restart();
});

test('damaged files open no direct route', async () => {
  const { create, open, loadsAt, addressesAt } = networkSteps(app, site);
  await invoke(app, 'settings:update', { network: { defaultProfileId: (await create(openSocks())).id } });
  await open('damaged', null);
  await soon(() => loadsAt('damaged')).toBe(1);
  const show = () =>
    app.ui
      .getByTestId('sidebar')
      .getByRole('tab', { name: /^damaged/ })
      .first()
      .dispatchEvent('click');
  async function startWithDamaged(file: string) {
    await app.quit();
    writeFileSync(join(app.userData, file), '{"broken');
    await app.start();
    await show();
  }
  await startWithDamaged('settings.json');
  await soon(() => loadsAt('damaged')).toBeGreaterThan(1);
  const loads = loadsAt('damaged');
  await startWithDamaged('network.json');
  await app.ui
    .getByRole('main')
    .getByText(/Profile not found|Profil tidak ditemukan/)
    .first()
    .waitFor();
  expect([loadsAt('damaged'), addressesAt('damaged')]).toEqual([loads, [socks.seenAs]]);
});

test('without a keyring a proxy without a password works, and the screens say what does not', async () => {
  await app.stop();
  const services = [{ id: 'custom-00000a', type: 'custom', name: 'First', url: site.urlOf('first') }];
  app = await startApplication({ services, hasKeyring: false, environment: site.environment });
  const { create, open, loadsAt, addressesAt } = networkSteps(app, site);
  await expect(create({ ...openSocks(), ...PROXY_LOGIN })).rejects.toThrow(/secure storage/i);
  await open('bare', (await create(openSocks())).id);
  await soon(() => loadsAt('bare')).toBe(1);
  expect(addressesAt('bare')).toEqual([socks.seenAs]);
  await app.ui.getByTestId('sidebar-settings').dispatchEvent('click');
  await app.ui.getByTestId('settings').getByRole('tab', { name: 'Network' }).click();
  await app.ui.getByText('Secure storage isn’t available on this computer').waitFor();
  expect(await app.ui.getByRole('button', { name: 'Import WireGuard' }).isDisabled()).toBe(true);
});
