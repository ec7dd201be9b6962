// Two whole applications in one sync group, with nobody pressing "Sync now": by the real clock and a real proxy.
import { setTimeout as pause } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import type { SyncStatus } from '../../shared/online/sync-status';
import type { ServiceInstance } from '../../shared/services/service';
import type { Application } from '../desk/application';
import { until } from '../desk/private-desktop';
import { invoke, startTwoApplications } from '../desk/two-applications';
import { PROXY_LOGIN, startMicrosocks } from '../fixtures/network/real-proxies';
import { startSite } from '../fixtures/test-sites';

/** A profile would otherwise have names looked up on the internet. */
const environment = { HV_TEST_DOH_URL: 'https://127.0.0.1:1/dns-query' };
const LONG = { timeout: 280_000 };
const PATIENTLY = { timeout: 90_000, interval: 100 };

const namesOn = async (app: Application) =>
  (await invoke<ServiceInstance[]>(app, 'services:list')).map(({ name }) => name);
const addSite = (app: Application, name: string, url: string, networkProfileId?: string) =>
  invoke<ServiceInstance>(app, 'services:add', { type: 'custom', name, url, networkProfileId });

async function formGroup(first: Application, second: Application) {
  const { syncCode } = await invoke<{ syncCode: string }>(first, 'sync:create');
  expect(await invoke(second, 'sync:join', syncCode)).toMatchObject({ ok: true });
}

test('a change arrives within 10 s, then both rest; edits without a hub end equal', LONG, async () => {
  const [site, { first, second, rig, stop }] = await Promise.all([startSite('Site'), startTwoApplications()]);
  onTestFinished(stop);
  onTestFinished(site.stop);
  const { id } = await addSite(first, 'Mail', site.url);
  await formGroup(first, second);
  const syncRequests = () => rig.requests.filter(({ path }) => path.startsWith('/v1/sync/')).length;
  await pause(10_000); // the rounds of the set-up would take the change along early

  const startedAt = performance.now();
  await invoke(first, 'services:update', id, { name: 'Post' });
  await expect.poll(() => namesOn(second), PATIENTLY).toEqual(['Post']);
  const tookMs = Math.round(performance.now() - startedAt);
  console.log(`The change arrived after ${tookMs} ms`);
  expect(tookMs).toBeLessThan(10_000);
  const settled = syncRequests();
  await pause(15_000);
  expect(syncRequests()).toBe(settled);

  await rig.restart(async () => {
    await addSite(first, 'From the first', site.url);
    await invoke(second, 'services:update', id, { name: 'From the second' });
    for (const app of [first, second]) {
      await until(async () => (await invoke<SyncStatus>(app, 'sync:status')).error?.code === 'network', 'the failure');
    }
  });
  for (const app of [first, second])
    await expect.poll(() => namesOn(app), PATIENTLY).toEqual(['From the second', 'From the first']);
});

test(
  'services that arrive with a profile, their own or the default one, are only ever seen through it',
  LONG,
  async () => {
    const [site, proxy, { first, second, stop }] = await Promise.all([
      startSite('Site'),
      startMicrosocks(),
      startTwoApplications({ environment, settings: { sync: { includeNetworkSecrets: true } } }, { environment }),
    ]);
    for (const end of [stop, site.stop, proxy.stop]) onTestFinished(end);
    const visitors = new Set<string | undefined>();
    site.answerWith(({ socket }) => !visitors.add(socket.remoteAddress));

    const profile = { name: 'Office', type: 'socks5', host: '127.0.0.1', port: proxy.port, ...PROXY_LOGIN };
    const { id: profileId } = await invoke<{ id: string }>(first, 'network:create', profile);
    await invoke(first, 'settings:update', { network: { defaultProfileId: profileId } });
    const services = [await addSite(first, 'Own', site.url, profileId), await addSite(first, 'Default', site.url)];
    await formGroup(first, second);

    for (const { id } of services) {
      await invoke(second, 'services:activate', id);
      await expect.poll(async () => (await second.pageOf(id)).title(), PATIENTLY).toBe('Site');
    }
    expect([...visitors]).toEqual([proxy.seenAs]);
    const { remoteVersion } = await invoke<SyncStatus>(first, 'sync:now');
    for (const app of [second, first])
      expect(await invoke(app, 'sync:now')).toMatchObject({ error: null, remoteVersion });
  },
);
