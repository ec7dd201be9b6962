// What people do with a running application, each as one small deed, and the little world in which they do it.
// A deed may be refused, since others lock, kill and cut at the same time; it must never hang.
import { setTimeout as pause } from 'node:timers/promises';
import { CONSENT_TEXT_VERSIONS } from '../../shared/assistant/automation-policy';
import type { IncomingTransfer, TransferStatus } from '../../shared/online/transfer-status';
import type { NetworkProfile } from '../../shared/privacy/network-profile';
import { type Application, startApplication } from '../desk/application';
import { startLinkedApplication, TELEGRAM, WHATSAPP } from '../desk/assisted-application';
import { chatOf } from '../desk/chatting';
import { launchViewerBrowser, openViewer } from '../desk/live-viewer';
import { startMouse } from '../desk/mouse';
import { until } from '../desk/private-desktop';
import { send, servicesOf } from '../desk/transfers';
import { invoke, signInAs } from '../desk/two-applications';
import { CALLING_PAGE } from '../fixtures/calling-site';
import { ALL_FOUND, startDemandingSite } from '../fixtures/demanding-site';
import { PROXY_LOGIN, startMicrosocks } from '../fixtures/network/real-proxies';
import { startSite } from '../fixtures/test-sites';
import { CHATS } from '../practice-pages/practice-pages';

/**
 * Chance comes from the caller, so the caller decides whether a run can be repeated. `below` has
 * to give whole numbers from 0 up to but not including the limit, as its results serve as an index
 * and as pixels.
 */
export type Chance = { below: (limit: number) => number; pick: <T>(choices: readonly T[]) => T };
export type Deeds = Readonly<Record<string, () => Promise<unknown>>>;
/**
 * Derived from what `startWorld` returns, so a field added there reaches the deeds without a
 * second declaration.
 */
export type World = Awaited<ReturnType<typeof startWorld>>;

export const [LIVE_PIN, LOCK_PIN] = ['204816', '731905'];
/** Stands in every text that somebody writes, so that a log can be searched for it. */
export const SPICE = 'kemiri';
const [MEETING, CALLS] = [
  { id: 'google-meet-000003', type: 'google-meet', name: 'Meetings' },
  { id: 'slack-000004', type: 'slack', name: 'Calls' },
];
const PAYROLL = 'Payroll';
/**
 * The services that the person opens, reloads, reroutes and puts to sleep. The payroll site is
 * left out, so these deeds do not disturb the sign-in that moves between the computers.
 */
const AWAKE = [WHATSAPP, TELEGRAM, MEETING, CALLS].map(({ id }) => id);

/**
 * Eighteen small patches: two themes, two languages, and seven switches each in both positions.
 * Every patch has its counterpart in the list, so a run can go back and forth between them.
 */
const SETTINGS = [
  ...['light', 'dark'].map((theme) => ({ theme })),
  ...['en', 'id'].map((language) => ({ language })),
  ...[true, false].flatMap((isOn) => [
    { privacy: { adblock: isOn } },
    { doNotDisturb: { enabled: isOn } },
    { sidebar: { compact: isOn } },
    { appearance: { sidebarLabels: isOn, density: isOn ? 'compact' : 'comfortable' } },
    { ai: { forwardIncoming: isOn } },
    { lock: { hideNotificationContent: isOn } },
    { privacyScreen: { notifications: isOn ? 'hold' : 'generic' } },
  ]),
];

/** One person's two computers in a sync group, a proxy, an assistant's permissions, a team member and two chat accounts. */
export async function startWorld() {
  // These do not depend on one another and start together. They come before the application
  // because it needs the addresses of the two sites, and the profile below needs the proxy's port.
  const [proxy, payroll, meeting, calls, browser] = await Promise.all([
    startMicrosocks(),
    startDemandingSite(),
    startSite('Meetings', `<button onclick="navigator.mediaDevices.getDisplayMedia({ video: true })">Present</button>`),
    startSite('Calls', CALLING_PAGE),
    launchViewerBrowser(),
  ]);
  const environment = { HV_TEST_DOH_URL: 'https://127.0.0.1:1/dns-query', HV_NO_WARMUP: '1' };
  const desk = await startLinkedApplication({
    environment: { ...environment, HV_TEST_SENDGUARD_FAST: '1' },
    settings: {
      ai: { sendPerMinute: 60, sendPerHour: 1_000 },
      privacyScreen: { enabled: true },
      sync: { includeNetworkSecrets: true },
    },
    others: [
      { ...MEETING!, url: meeting.url },
      { ...CALLS!, url: calls.url },
    ],
    browserSwitches: ['--use-fake-device-for-media-stream', '--autoplay-policy=no-user-gesture-required'],
  });
  const { app, pages } = desk;
  const { server } = app.server;
  const ownerId = server.accounts.list()[0]!.id;
  // The assistant's orders are addressed to this device, so its id is kept for `order`.
  const deviceId = (await app.server.link()).device.id;

  // First, or the window asks for it, and a stray Escape there takes the permission back.
  const consent = { locale: 'en', textVersion: CONSENT_TEXT_VERSIONS.wa_send_risk, textSha256: 'a'.repeat(64) };
  await invoke(app, 'sendGuard:consent', WHATSAPP.id, 'wa_send_risk', consent);
  // Orders come from either `ai` or `web`, chosen by chance, so both origins need leave to send in
  // both services.
  for (const { id } of [WHATSAPP, TELEGRAM]) {
    await invoke(app, 'services:update', id, { ai: { send: true }, web: { send: true } });
  }
  // Both PINs are set here because later deeds count on them: every unlock uses the first, and the
  // viewer gives the second.
  await invoke(app, 'lock:configure', { method: 'pin', secret: LOCK_PIN });
  await invoke(app, 'liveView:setEnabled', true, { pin: LIVE_PIN });
  await invoke(app, 'liveView:setAllPermissions', 'control');
  const office = { name: 'Office', type: 'socks5', host: '127.0.0.1', port: proxy.port, ...PROXY_LOGIN };
  const profile = await invoke<NetworkProfile>(app, 'network:create', office);
  const { id: payrollId } = await invoke<{ id: string }>(app, 'services:add', {
    type: 'custom',
    name: PAYROLL,
    url: payroll.url,
  });
  await invoke(app, 'services:activate', payrollId);
  // The sign-in is made on the first computer only, and before there is a sync group. From then on
  // `signIns` has to find out where it is.
  await payroll.signIn(await app.pageOf(payrollId));

  const chat = chatOf(app);
  const own = await chat.own();
  const ownChatId = await chat.enrol(own, 'Budi');
  const { userCode } = await chat.ok('hvchat:addAccountStart', null);
  // A second account joins by a code: the application asks for one, and the server approves it for
  // the invited person.
  server.deviceCodes.approve(userCode, chat.invite('Sari'));
  // The list has no second entry until the approval has come through, and an undefined entry keeps
  // the wait going.
  const { slot: friend } = await until(async () => (await chat.accounts())[1], 'the second chat account');
  await chat.enrol(friend, 'Sari');
  const { conversation_id: conversation } = await chat.ok('hvchat:createConversation', friend, {
    kind: 'direct',
    accounts: [ownChatId],
  });

  // The second computer uses the first one's server and signs in as the same owner. It then joins
  // with the code that the first computer made, so the group has to exist before `sync:join`.
  const second = await startApplication({ server: app.server, environment: { ...environment, ...pages.environment } });
  await signInAs(second, ownerId);
  const { syncCode } = await invoke<{ syncCode: string }>(app, 'sync:create');
  await invoke(second, 'sync:join', syncCode);

  /** Accepts what is on its way, in the place of the synced copy. */
  async function acceptOffers(to: Application) {
    const offers = await invoke<IncomingTransfer[]>(to, 'transfer:incoming');
    // Offers still being uploaded, or with a phase already set, are passed over. `endTransfers`
    // calls this again and again, so what is not ready now is taken in a later round.
    for (const { id, services } of offers.filter(({ status, phase }) => status !== 'uploading' && phase === null)) {
      const here = await servicesOf(to);
      // Only services that exist here under the same id get a target. For an id `a` the entry is
      // `{ a: { kind: 'replace', instanceId: 'a' } }`, so the copy is overwritten in place and no
      // second one appears.
      const targets = Object.fromEntries(
        (services ?? [])
          .filter(({ sourceId }) => here.some((service) => service.id === sourceId))
          .map(({ sourceId }) => [sourceId, { kind: 'replace', instanceId: sourceId }]),
      );
      await invoke(to, 'transfer:accept', id, { targets, confirmReplace: true });
    }
  }

  // Each round first accepts on both computers and then asks both what they still have going out.
  // It ends when neither has anything, so it also finishes a transfer that was under way before
  // the call.
  const endTransfers = () =>
    until(
      async () => {
        for (const computer of [app, second]) await acceptOffers(computer);
        const open = await Promise.all([app, second].map((from) => invoke<TransferStatus>(from, 'transfer:status')));
        return open.every(({ outgoing }) => outgoing.length === 0);
      },
      'the end of the transfers',
      120_000,
    );

  return {
    app,
    deviceId,
    endTransfers,
    second,
    pages,
    proxy,
    payroll,
    browser,
    profile,
    chat,
    slots: [own, friend] as const,
    conversation,
    syncCode,
    /** Where the sign-in to the payroll site is. A computer that sync had not reached yet has kept an empty copy. */
    async signIns() {
      // A page has to be awake to be examined, so every copy is woken first. Copies are recognised
      // by name, which works because no deed renames this service. Only a complete sign-in counts,
      // and the list may be empty.
      const found: Array<{ where: Application; id: string }> = [];
      for (const where of [app, second]) {
        for (const { id } of (await servicesOf(where)).filter(({ name }) => name === PAYROLL)) {
          await invoke(where, 'services:wake', id);
          if ((await payroll.findings(await where.pageOf(id))) === ALL_FOUND) found.push({ where, id });
        }
      }
      return found;
    },
    async stop() {
      // The second computer depends on the first one's server, so it stops before the desk does.
      // The sites and the proxy go last, when no application uses them any more.
      await Promise.all([second.stop(), browser.close()]);
      await desk.stop();
      await Promise.all([proxy.stop(), payroll.stop(), meeting.stop(), calls.stop()]);
    },
  };
}

/** By who does them. Whoever they are, they do one thing at a time. */
export function listDeeds(world: World, { below, pick }: Chance): Readonly<Record<string, Deeds>> {
  // Nothing happens until a deed is called. The groups are meant to run side by side, so a deed
  // cannot assume that the window is unlocked, the server is up or a page is still the same.
  const { app, second, pages, proxy, profile, chat, browser } = world;
  const { server } = app;
  const ask = (channel: string, ...values: unknown[]) => invoke(app, channel, ...values);
  // Between 500 and 3,499 milliseconds: long enough for the other groups to act in the middle of a
  // deed.
  const aWhile = () => pause(500 + below(3_000));
  // Friends and the assistant share this counter, so no two texts are alike and a message found
  // later can be told from the others.
  let count = 0;
  const newText = () => `Message ${++count} about ${SPICE}`;

  const { phone, username, title } = CHATS.saved;
  // The account is chosen once and handed to the payload, so that the recipient fits the service:
  // a phone number for WhatsApp, a username for Telegram.
  const order = (type: string, payloadFor: (account: string) => object) => {
    const { id: account } = pick([WHATSAPP, TELEGRAM]);
    return server.command(type, {
      deviceId: world.deviceId,
      origin: pick(['ai', 'web']),
      account,
      payload: payloadFor(account),
    });
  };

  return {
    person: {
      'opens a service': () => ask('services:activate', pick(AWAKE)),
      'types in the window': () =>
        app.xdotool('mousemove', 720, 250 + below(400), 'click', 1, 'type', '--delay', 20, SPICE),
      'puts a service to sleep': () => ask('services:hibernate', pick(AWAKE)),
      'reloads a service': () => ask('services:reload', pick(AWAKE)),
      'changes a setting': () => ask('settings:update', pick(SETTINGS)),
      'sends a service through the proxy, or not': () =>
        ask('services:update', pick(AWAKE), { networkProfileId: pick([null, profile.id]) }),
      async 'locks and comes back'() {
        await ask('lock:lockNow');
        // While the lock is on, the other groups carry on. This is how their deeds meet a locked
        // application.
        await aWhile();
        await ask('lock:unlock', LOCK_PIN);
      },
      async 'hides behind the market'() {
        await ask('privacyScreen:enter');
        await aWhile();
        await ask('privacyScreen:exit', null);
      },
      async 'makes a workspace and drops it'() {
        // The new id ties the steps together: a service is moved in, the workspace is shown, and
        // it is removed while that service may still belong to it.
        const { id } = (await ask('workspaces:add', { name: 'Shop' })) as { id: string };
        await ask('services:update', pick(AWAKE), { workspaceId: id });
        await ask('workspaces:activate', id);
        await aWhile();
        await ask('workspaces:remove', id, { moveServicesTo: null });
      },
      async 'adds a service and removes it'() {
        // It opens the payroll site but under another name, so `signIns` does not take it for a
        // copy of the payroll service.
        const { id } = (await ask('services:add', { type: 'custom', name: 'Short', url: world.payroll.url })) as {
          id: string;
        };
        await ask('services:activate', id);
        await aWhile();
        await ask('services:remove', id, { clearData: true });
      },
      async 'looks through the settings'() {
        // The button may be out of reach, behind a lock for example. The short limit turns that
        // into a refusal after five seconds instead of a long wait.
        await app.ui.getByTestId('sidebar-settings').click({ timeout: 5_000 });
        // One of the first 18 tabs, index 0 to 17.
        await app.ui.getByTestId('settings').getByRole('tab').nth(below(18)).click({ timeout: 5_000 });
        await aWhile();
        await app.ui.keyboard.press('Escape');
      },
      async 'shares a service'() {
        await ask('services:activate', MEETING!.id);
        await ask('services:wake', MEETING!.id); // a click leaves asleep what was put to sleep by hand
        await pause(1_500);
        const { click } = await startMouse(app);
        // A browser lets a page ask for the screen only after a real user action, so this is a
        // mouse click and not a call in the page.
        await click(await app.pageOf(MEETING!.id), 'button');
        const picker = await until(() => app.pages().find((page) => page.url().includes('picker.html')), 'the picker');
        await click(picker, 'text=/Halvana/');
        await click(picker, '[role=radio]');
        await click(picker, 'footer button:last-child');
        await aWhile();
        // Ends every share, so the next round does not start with one still running.
        await ask('screenShare:stop', 'all');
      },
    },
    friends: {
      'write to each other': () =>
        chat.ask('hvchat:sendMessage', pick(world.slots), { conversation_id: world.conversation, text: newText() }),
      'write in WhatsApp and Telegram': () => pick([pages.whatsapp, pages.telegram]).deliver('saved', newText()),
      async call() {
        await ask('services:wake', CALLS!.id);
        const page = await app.pageOf(CALLS!.id);
        // The notification is kept on `self` so that a later call can close it. The trailing 0
        // makes the expression return a plain number instead of the notification object.
        await page.evaluate(`self.note = new Notification('Ana', { body: 'Incoming voice call' }), 0`);
        await aWhile();
        // The page may have been reloaded during the pause, and then there is nothing left to
        // close.
        await page.evaluate('self.note?.close()');
      },
    },
    assistant: {
      'sends a message': () =>
        order('message.send', (account) => ({
          to: account === WHATSAPP.id ? `+${phone}` : `@${username}`,
          text: newText(),
        })),
      'reads a chat': () => order('conversation.read', () => ({ chat: title, limit: 5 })),
      'lists what is unread': () => order('unread.list', () => ({})),
    },
    viewer: {
      async watches() {
        const viewer = await openViewer(browser, server.server);
        try {
          // Every wait in the viewer gives up after 30 seconds, for instance when the application
          // is killed while it is being watched.
          viewer.page.setDefaultTimeout(30_000);
          await viewer.watch(pick([WHATSAPP, TELEGRAM]).name);
          await viewer.givePin(LIVE_PIN);
          await viewer.click(0.5, 0.5);
          await viewer.page.keyboard.type(SPICE);
          await aWhile();
        } finally {
          // Closed whether or not the watching succeeded, or each refused visit would leave a
          // context open in the shared browser.
          await viewer.page.context().close();
        }
      },
    },
    'second computer': {
      'renames a service': () => invoke(second, 'services:update', MEETING!.id, { name: pick(['Meetings', 'Talks']) }),
      'syncs at once': () => Promise.all([invoke(second, 'sync:now'), ask('sync:now')]),
      async 'takes the payroll sign-in, or gives it back'() {
        await world.endTransfers(); // a kill may have interrupted one
        // A complete sign-in has to be on one of the computers, and without one the deed fails at
        // the next step. The first found is taken.
        const [signIn] = await world.signIns();
        // It is sent from wherever it is now, so doing this deed repeatedly carries the sign-in
        // from one computer to the other and back.
        await send(signIn!.where, [signIn!.id], 'move');
        await world.endTransfers();
      },
    },
    fate: {
      async 'kills the application'() {
        await app.kill();
        await app.start();
        // The application comes back locked after a kill, so the deed ends by unlocking it for the
        // others.
        await ask('lock:unlock', LOCK_PIN);
      },
      async 'restarts the application'() {
        await app.restart();
        await ask('lock:unlock', LOCK_PIN);
      },
      'cuts the link to the hub': async () => (await server.link()).cut(),
      'restarts the server': () => server.restart(aWhile),
      // Services sent through the proxy lose their way until it returns, between half a second and
      // three and a half seconds later. The profile itself is not changed.
      async 'kills the proxy for a while'() {
        await proxy.kill();
        await aWhile();
        await proxy.revive();
      },
      'kills a chat engine': async () => {
        // Only the first engine is killed. With none running there is nothing to do, and the deed
        // still succeeds.
        const [engine] = chat.engineIds();
        if (engine) process.kill(engine, 'SIGKILL');
      },
    },
  };
}
