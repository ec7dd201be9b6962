// Calls in the whole application: a page rings, a real connection answers, and everybody who should know does.
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import type { Settings } from '../../shared/app/settings';
import type { ServiceRuntimeStates } from '../../shared/services/runtime-state';
import type { CallsStatus } from '../../shared/sharing/call-status';
import { type Application, prepareApplication } from '../desk/application';
import { collectNotifications } from '../desk/notifications';
import { inOwnNetwork, plugInCable } from '../desk/own-network';
import { until } from '../desk/private-desktop';
import { CALLING_PAGE, connectPages } from '../fixtures/calling-site';
import { startSite, type TestSite } from '../fixtures/test-sites';

const [WORK, FAMILY, NOTES] = ['telegram-000001', 'whatsapp-000002', 'notion-000003'] as const;
const soon = (ask: () => unknown) => expect.poll(ask, { timeout: 30_000 });

inOwnNetwork(import.meta.filename, () => {
  let site: TestSite;
  let app: Application;
  let notices: Awaited<ReturnType<typeof collectNotifications>>;

  const invoke = <Answer>(...call: unknown[]) => app.ui.evaluate<Answer>(`hv.invoke(...${JSON.stringify(call)})`);
  const states = async () =>
    (await invoke<CallsStatus>('calls:status')).calls.map(({ state, caller }) => `${state} ${caller}`);
  const run = async (id: string, code: string) => (await app.pageOf(id)).evaluate(code);
  const statusOf = async (id: string) => (await invoke<ServiceRuntimeStates>('services:states'))[id]?.status;
  const atHub = () => {
    const { calls, links } = app.server.server.hub;
    return links.list().flatMap(({ device }) => calls.ofOwner(device.accountId));
  };

  beforeAll(async () => {
    plugInCable();
    site = await startSite('Chats', CALLING_PAGE);
    app = await prepareApplication({
      server: 'own',
      services: [
        { id: WORK, type: 'telegram', name: 'Work' },
        { id: FAMILY, type: 'whatsapp', name: 'Family', web: { read: false, send: false } },
        { id: NOTES, type: 'notion', name: 'Notes' },
      ],
      serviceUrls: { telegram: site.url, whatsapp: site.url, notion: site.url },
      environment: { HV_TEST_HIBERNATE_MS: '2000' },
      browserSwitches: ['--use-fake-device-for-media-stream', '--autoplay-policy=no-user-gesture-required'],
    });
    const granted = { audio: 'granted', at: '2030-01-01T00:00:00.000Z' };
    const permissions = { v: 2, media: { [WORK]: granted, [FAMILY]: granted } };
    writeFileSync(join(app.userData, 'permissions.json'), JSON.stringify(permissions));
    notices = await collectNotifications(app.desktop);
    await app.start();
    await invoke('account:loginStart');
    await until(() => app.server.server.hub.links.list().length > 0, 'the link to the hub', 60_000);
    await invoke('account:setWebControl', true);
    for (const id of [FAMILY, NOTES]) {
      await invoke('services:wake', id);
      await app.pageOf(id);
    }
  }, 240_000);
  afterEach(async () => {
    await run(FAMILY, 'self.note?.close(); hush()');
    await soon(states).not.toContainEqual(expect.stringMatching(/^(ringing|active)/));
    notices.length = 0;
  });
  afterAll(async () => {
    await app?.stop();
    await site?.stop();
  });

  const banner = () => app.ui.getByTestId('call-banner');
  const mark = () => app.ui.locator(`[data-service-id="${FAMILY}"] [data-call]`).getAttribute('data-call');

  test("a page's notification rings until the page closes it", async () => {
    await run(FAMILY, `self.note = new Notification('Ana', { body: 'Incoming voice call' }), 0`);
    await soon(states).toEqual(['ringing Ana']);
    expect(await banner().innerText()).toMatch(/Incoming voice call · Family · Ana/);
    await soon(mark).toBe('ringing');
    await soon(atHub).toMatchObject([{ account: FAMILY, state: 'ringing', kind: 'voice' }]);
    expect(atHub()[0]).not.toHaveProperty('caller'); // the dashboard may not read this service
    await soon(() => [...notices]).toEqual([{ title: 'Ana', body: 'Incoming voice call' }]);

    await run(FAMILY, 'note.close()');
    await soon(states).toEqual(['ended Ana']);
    await soon(() => banner().count()).toBe(0);
  });

  test('a dialog and a tone alone ring, and a real connection answers', { timeout: 240_000 }, async () => {
    await invoke('services:update', FAMILY, { web: { read: true } });
    await run(FAMILY, `showDialog('Budi', 'video'); startTone()`);
    await soon(states).toContain('ringing Budi');
    await soon(() => [...notices]).toEqual([{ title: 'Incoming video call in Family', body: 'Budi · Open to answer' }]);
    await soon(atHub).toContainEqual(expect.objectContaining({ state: 'ringing', caller: 'Budi' }));

    await banner().getByRole('button', { name: 'Open Family to answer' }).click();
    await soon(() => invoke('services:active')).toBe(FAMILY);
    await run(FAMILY, 'hush()');
    await connectPages(await app.pageOf(WORK), await app.pageOf(FAMILY));
    await soon(states).toEqual(expect.arrayContaining(['active Budi', 'active null']));
    await soon(() => notices.takenBack).toContain('Incoming video call in Family');
    await app.ui.getByRole('button', { name: '2 calls in progress. Open menu' }).waitFor();
    await soon(mark).toBe('active');

    await invoke('settings:update', { hibernation: { enabled: true } });
    await soon(() => statusOf(NOTES)).toBe('hibernated');
    expect(await statusOf(WORK)).toBe('ready');
    await invoke('settings:update', { hibernation: { enabled: false } });

    await run(FAMILY, 'hangUp()');
    await run(WORK, 'hangUp()');
    await soon(states).not.toContain('active Budi');
    expect(app.server.faults).toEqual([]);
    expect(app.log()).not.toMatch(/Ana|Budi/);
  });

  test('the settings name the real devices, and take a permission back', async () => {
    const { ui } = app;
    await ui.getByRole('button', { name: 'Settings', exact: true }).click();
    await ui.getByText('Calls & devices').click();
    await ui.getByRole('tab', { name: 'Devices', exact: true }).click();
    await ui.getByRole('combobox', { name: 'Microphone' }).click();
    await ui.getByRole('option', { name: /^Fake Audio Input 1/ }).click();
    await soon(async () => (await invoke<Settings>('settings:get')).calls?.devices.audioInput?.label).toMatch(/^Fake/);

    await ui.getByRole('button', { name: 'Revoke microphone permission for Family' }).click();
    await ui.getByText('1 permission revoked').first().waitFor();
    await soon(() => ui.getByTestId('media-permission').count()).toBe(1);
  });
});
