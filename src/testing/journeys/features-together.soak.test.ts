// The features at once, on one computer: what one of them does must not undo what another has promised.
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { SyncStatus } from '../../shared/online/sync-status';
import type { NetworkProfile } from '../../shared/privacy/network-profile';
import { type Application, startApplication } from '../desk/application';
import { type LinkedApplication, startLinkedApplication, WHATSAPP } from '../desk/assisted-application';
import { findInFiles } from '../desk/find-in-files';
import { launchViewerBrowser, openViewer } from '../desk/live-viewer';
import { inOwnNetwork } from '../desk/own-network';
import { until } from '../desk/private-desktop';
import { endOf, offerTo, openPage, send, servicesOf } from '../desk/transfers';
import { invoke, signInAs } from '../desk/two-applications';
import { ALL_FOUND, SITE_COOKIE, startDemandingSite } from '../fixtures/demanding-site';
import { type Microsocks, PROXY_LOGIN, startMicrosocks } from '../fixtures/network/real-proxies';
import type { TestAssistant } from '../fixtures/test-assistant';
import { CHATS } from '../practice-pages/practice-pages';

const [LIVE_PIN, LOCK_PIN] = ['204816', '731905'];
const LIMIT = { timeout: 300_000 };
const SARI = CHATS.saved;
/** A profile would otherwise have names looked up on the internet. */
const environment = { HV_TEST_DOH_URL: 'https://127.0.0.1:1/dns-query' };
/** Long enough to be typed for some seconds. */
const textOf = (topic: string) => `${topic}: ${'the kettle is on, and the door is open. '.repeat(3).trim()}`;

const soon = (ask: () => unknown): ReturnType<typeof expect.poll> => expect.poll(ask, { timeout: 60_000 });

inOwnNetwork(import.meta.filename, () => {
  let desk: LinkedApplication;
  let app: Application;
  let second: Application;
  let proxy: Microsocks;
  let payroll: Awaited<ReturnType<typeof startDemandingSite>>;
  let browser: Awaited<ReturnType<typeof launchViewerBrowser>>;
  let viewer: Awaited<ReturnType<typeof openViewer>>;
  let assistant: TestAssistant;
  let profile: NetworkProfile;

  beforeAll(async () => {
    [proxy, payroll, browser] = await Promise.all([startMicrosocks(), startDemandingSite(), launchViewerBrowser()]);
    desk = await startLinkedApplication({
      environment,
      settings: { theme: 'light', privacyScreen: { enabled: true }, sync: { includeNetworkSecrets: true } },
    });
    app = desk.app;
    await desk.allow(WHATSAPP);
    await invoke(app, 'lock:configure', { method: 'pin', secret: LOCK_PIN });
    await invoke(app, 'liveView:setEnabled', true, { pin: LIVE_PIN });
    await invoke(app, 'liveView:setServicePermission', WHATSAPP.id, 'control');
    const office = { name: 'Office', type: 'socks5', host: '127.0.0.1', port: proxy.port, ...PROXY_LOGIN };
    profile = await invoke(app, 'network:create', office);
    await invoke(app, 'services:update', WHATSAPP.id, { networkProfileId: profile.id });
    assistant = await desk.connectAssistant();
  }, LIMIT.timeout);
  afterAll(() => Promise.all([second?.stop(), browser?.close(), desk?.stop(), proxy?.stop(), payroll?.stop()]));

  async function watch() {
    viewer = await openViewer(browser, app.server.server);
    await viewer.watch(WHATSAPP.name);
    await viewer.givePin(LIVE_PIN);
    await sees('111');
  }
  /** A bright page, or the dark neutral picture. */
  const sees = (colour: '111' | '000') => soon(async () => (await viewer.seen(0.05, 0.9)).colour).toBe(colour);
  const sentTexts = () => desk.pages.whatsapp.sent().map(({ text }) => text);
  const answer = (text: string) =>
    assistant.use('send_message', { account: WHATSAPP.id, to: `+${SARI.phone}`, text }, { timeout: 240_000 });
  /** Ends while the text is being typed. */
  const isTyping = () => until(async () => (await desk.pages.whatsapp.shown()).editorText, 'the first letters');

  test(
    'the assistant answers behind lock and privacy screen; the viewer sees neither chat nor letter',
    LIMIT,
    async () => {
      desk.pages.whatsapp.visitors.clear();
      await invoke(app, 'services:reload', WHATSAPP.id);
      await watch();

      const first = answer(textOf('First'));
      await isTyping();
      await invoke(app, 'lock:lockNow');
      await sees('000');
      expect(await first).toMatchObject({ status: 'sent' });
      await invoke(app, 'lock:unlock', LOCK_PIN);
      await sees('111');

      await desk.pages.whatsapp.deliver('saved', 'Tell me more');
      const other = answer(textOf('Second'));
      await isTyping();
      await invoke(app, 'privacyScreen:enter');
      await sees('000');
      expect(await other).toMatchObject({ status: 'sent' });
      await invoke(app, 'privacyScreen:exit', null);
      await sees('111');

      expect(sentTexts()).toEqual([textOf('First'), textOf('Second')]);
      expect([...desk.pages.whatsapp.visitors]).toEqual([proxy.seenAs]);
    },
  );

  test(
    'killed while it types and is watched, it comes back locked, behind its proxy, and sends nothing twice',
    LIMIT,
    async () => {
      await desk.pages.whatsapp.deliver('saved', 'And then?');
      const cut = answer(textOf('Third'));
      await isTyping();
      await app.kill();
      desk.pages.whatsapp.visitors.clear();
      await app.start();
      expect(await cut).toMatchObject({ refusal: { code: 'interrupted' } });
      expect(await viewer.endReason()).toBeTruthy();
      expect(await invoke(app, 'lock:status')).toMatchObject({ locked: true });

      await invoke(app, 'lock:unlock', LOCK_PIN);
      await watch();
      expect(await answer(textOf('Fourth'))).toMatchObject({ status: 'sent' });
      expect(sentTexts()).toEqual(['First', 'Second', 'Fourth'].map(textOf));
      expect([...desk.pages.whatsapp.visitors]).toEqual([proxy.seenAs]);
    },
  );

  test(
    'a second computer gets the settings, and then the sign-in, without a service or profile too many',
    LIMIT,
    async () => {
      const service = { type: 'custom', name: 'Payroll', url: payroll.url, networkProfileId: profile.id };
      const { id } = await invoke<{ id: string }>(app, 'services:add', service);
      await payroll.signIn(await openPage(app, id));

      second = await startApplication({
        server: app.server,
        environment: { ...environment, ...desk.pages.environment },
      });
      await signInAs(second, app.server.server.accounts.list()[0]!.id);
      const { syncCode } = await invoke<{ syncCode: string }>(app, 'sync:create');
      expect(await invoke(second, 'sync:join', syncCode)).toMatchObject({ ok: true });
      const namesOn = async (where: Application) => (await servicesOf(where)).map(({ name }) => name);
      await soon(() => namesOn(second)).toEqual(['WhatsApp', 'Telegram', 'Payroll']);
      expect(await payroll.findings(await openPage(second, id))).toBe('');

      // The synced copy gives way to the service that is signed in, on both computers.
      await send(app, [id], 'move');
      const { id: offerId } = await offerTo(second);
      const replaced = { kind: 'replace', instanceId: id };
      await invoke(second, 'transfer:accept', offerId, { targets: { [id]: replaced }, confirmReplace: true });
      expect(await endOf(app, offerId)).toMatchObject({ status: 'imported' });
      for (const where of [second, app]) {
        await soon(async () => (await invoke<SyncStatus>(where, 'sync:now')).error).toBeNull();
        await soon(async () => (await namesOn(where)).sort()).toEqual(['Payroll', 'Telegram', 'WhatsApp']);
        expect(await invoke(where, 'network:list')).toMatchObject([{ name: 'Office' }]);
      }
      const arrived = (await servicesOf(second)).find(({ name }) => name === 'Payroll')!;
      expect(arrived.networkProfileId).toBe(profile.id);
      expect(await payroll.findings(await openPage(second, arrived.id))).toBe(ALL_FOUND);
      expect(await payroll.findings(await openPage(app, arrived.id))).toBe('');
    },
  );

  test('another account finds nothing of the first, whose other computer keeps all', LIMIT, async () => {
    const { server } = app.server;
    const newcomer = server.accounts.create({ email: 'made@example.org', name: 'Made' });
    await invoke(app, 'account:logout', { clearLocalData: false });
    await invoke(app, 'account:loginStart');
    server.deviceCodes.approve(server.deviceCodes.pending().at(-1)!.userCode, newcomer.id);
    await app.ui.getByRole('button', { name: /Delete this PC/ }).click();
    await app.ui.getByRole('button', { name: 'Yes, delete the data' }).click();
    await app.ui.getByTestId('owner-mismatch').waitFor({ state: 'detached', timeout: 60_000 });
    await soon(() => server.hub.links.list().map(({ device }) => device.accountId)).toContain(newcomer.id);
    expect(await invoke<SyncStatus>(app, 'sync:status')).toMatchObject({ state: 'off' });

    await app.quit();
    const traces = ['Payroll', 'Office', SARI.title, SARI.phone, SITE_COOKIE, 'kettle', 'owner@localhost'];
    expect(findInFiles(app.userData, [...traces, PROXY_LOGIN.password, payroll.url, desk.pages.whatsapp.url])).toEqual(
      [],
    );
    expect((await servicesOf(second)).map(({ name }) => name).sort()).toEqual(['Payroll', 'Telegram', 'WhatsApp']);
    expect(app.server.faults).toEqual([]);
  });
});
