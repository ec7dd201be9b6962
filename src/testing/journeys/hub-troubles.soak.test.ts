// One bad day of one computer in an office: each trouble of the link is told in the window, and leaves nothing behind.
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Link } from '../../local-server/hub/link';
import { type Application, prepareApplication } from '../desk/application';
import { startPrivateDesktop, until } from '../desk/private-desktop';
import { makeCertificate, startTestProxy, startTlsFront } from '../fixtures/test-gateways';

const SOCKET = '/v1/device/ws';
const PAIR = '/v1/device/pair';
const LOGIN = 'org.freedesktop.login1';
/**
 * Names a folder for pictures of each trouble; without it none are written.
 */
const PICTURES = process.env['HV_PICTURES'];

/**
 * The tests share one application and one office, and their order counts: the first pairs the
 * device, and the later ones cut, silence or suspend the link that this made.
 */
let app: Application;
let office: Awaited<ReturnType<typeof startOffice>>;

/** A proxy, TLS under the company's authority, somebody with a certificate of his own, and the system's power service. */
async function startOffice() {
  const { server } = app.server;
  const certificate = makeCertificate('DNS:hub.test');
  // Both certificates carry the same host name, but only the first is written to the authority
  // file. The impostor is thus turned down for who signed it, not for a wrong name.
  const [front, impostor, proxy, login] = await Promise.all([
    startTlsFront(server.port, certificate),
    startTlsFront(server.port, makeCertificate('DNS:hub.test')),
    startTestProxy(),
    app.desktop.own(LOGIN),
  ]);
  const host = `hub.test:${front.port}`;
  const authority = join(app.desktop.folder, 'authority.pem');
  writeFileSync(authority, certificate.cert);
  server.allowHost(host);
  // A process gets its environment when it starts, so this has to happen between
  // prepareApplication and app.start.
  Object.assign(app.environment, {
    HV_HUB_URL: `https://${host}`,
    HV_IT_CA: authority,
    https_proxy: `http://127.0.0.1:${proxy.port}`,
    DBUS_SYSTEM_BUS_ADDRESS: app.desktop.address,
  });
  return {
    host,
    proxy,
    impostor,
    // The signal carries true just before the sleep and false after the wake.
    sleeps: (isBefore: boolean) =>
      login.emit('/org/freedesktop/login1', `${LOGIN}.Manager`, 'PrepareForSleep', 'b', [isBefore]),
    stop() {
      for (const gateway of [front, impostor, proxy]) gateway.stop();
    },
  };
}

const sheet = () => app.ui.getByTestId('settings');
/**
 * Waiting fails when its time is up, so this serves as a check as well.
 */
const isInState = (state: RegExp) => sheet().getByRole('status').filter({ hasText: state }).waitFor();
const isConnected = () => isInState(/^Server connected/);

/** Some texts stand for less than a second, which a locator's own slow asking would miss. */
async function shows(text: string) {
  await until(async () => (await sheet().innerText()).includes(text), text);
  // Whatever is not a letter, digit or underscore becomes a dash: 'proxy refused' is saved as
  // hub-proxy-refused.png.
  if (PICTURES) await app.ui.screenshot({ path: join(PICTURES, `hub-${text.replace(/\W+/g, '-')}.png`) });
}
async function openAiPage() {
  await app.ui.getByTestId('sidebar-settings').click();
  await sheet().getByRole('tab', { name: /^AI/ }).first().click();
}
async function worksAgain() {
  await isConnected();
  // The window's word is not enough: a command has to go over the link and come back.
  expect(await app.server.command('service.list')).toMatchObject({ ok: true });
}

beforeAll(async () => {
  // The first test needs a start without a keyring, and starts one itself later.
  app = await prepareApplication({ server: 'own', hasKeyring: false });
  office = await startOffice();
  await app.start();
  await openAiPage();
});
afterAll(async () => {
  office?.stop();
  await app?.stop();
});

test('one code outlasts a missing keyring and a lost answer', async () => {
  const { server, requests, account } = app.server;
  // Made once and entered three times below, so it must still be good after two failures.
  const { code } = server.hub.pairing.makeCode(account().id);
  async function enterCode() {
    await sheet().getByLabel('Pairing code').fill(code);
    await sheet().getByLabel('Pairing code').press('Enter');
  }
  await enterCode();
  await shows('GNOME Keyring');
  // The application gives up before it asks the hub, so the code is still unspent.
  expect(requests.filter(({ path }) => path === PAIR)).toEqual([]);

  // The keyring comes before the restart, so that the new start finds it. The settings have to be
  // opened again in the new window.
  await app.desktop.startKeyring();
  await app.restart();
  await openAiPage();
  // Stays in force until mend is called, which has to come before the last try with the same code.
  const mend = server.mischief.answer(PAIR, 'lose_answer');
  await enterCode();
  await shows('dropped while pairing');
  mend();
  await enterCode();
  await sheet().getByRole('button', { name: 'Done', exact: true }).click();
  await worksAgain();
});

// In each row, begin starts the trouble and returns the function that ends it; the text is what
// the window must show in between.
test.each<[trouble: string, begin: () => () => unknown, text: string]>([
  ['a 401', () => app.server.server.mischief.answer(SOCKET, { status: 401 }, 1), "rejected this device's credentials"],
  ['a 407', () => office.proxy.misbehave({ refusal: 'HTTP/1.1 407 Who\r\n\r\n' }), 'proxy requires a login'],
  ['a 403 of the proxy', () => office.proxy.misbehave({ refusal: 'HTTP/1.1 403 No\r\n\r\n' }), 'proxy refused'],
  ['a bad certificate', () => office.proxy.misbehave({ divertTo: office.impostor.port }), "couldn't be verified"],
  [
    'a cable that stays cut',
    () => app.server.server.mischief.answer(SOCKET, ({ socket }) => socket.destroy()),
    "doesn't answer",
  ],
])('%s', async (_, begin, text) => {
  // These troubles meet a new connection, not the one that stands. So the trouble begins first and
  // the cut comes second; the other way round, the application could be connected again before it
  // began.
  const link = await app.server.link();
  const mend = begin();
  link.cut();
  await shows(text);
  mend();
  await app.ui.evaluate("hv.invoke('hub:reconnect')"); // spares the backoff that the troubles so far have built up
  await worksAgain();
});

test('a cut cable and a restart of the hub pass by themselves', async () => {
  // Listens before the cut, because a link that came up in between would be missed and the test
  // would wait for ever.
  const next = new Promise<Link>(app.server.server.hub.links.onUp);
  (await app.server.link()).cut();
  await next;
  await worksAgain();
  // The text stands only while the hub is away, so it is looked for during the restart, not after
  // it.
  await app.server.restart(() => shows('is restarting'));
  // The host name is allowed anew after the restart, as the application still reaches the hub
  // under that name.
  app.server.server.allowHost(office.host);
  await worksAgain();
});

test('silence', async () => {
  const { links } = app.server.server.hub;
  // A ping interval of two seconds lets silence be noticed soon. The limit is told in the hello of
  // a new link, hence the cut; mend may come only when that link is up.
  const mend = links.changeHello((hello) => ({ ...hello, limits: { ping_interval_s: 2 } }));
  const next = new Promise<Link>(links.onUp);
  (await app.server.link()).cut();
  (await next).goSilent();
  mend();
  await shows('stopped responding');
  await worksAgain();
});

test('a start without the keyring forgets nothing', async () => {
  // A second desktop whose session bus has no keyring. The pairing from the first test stays on
  // disk and must be usable again afterwards.
  const bare = await startPrivateDesktop();
  try {
    app.environment['DBUS_SESSION_BUS_ADDRESS'] = bare.address;
    await app.restart();
    await openAiPage();
    await shows("secure storage isn't available yet");
    // The application quits before its bus is stopped below.
    await app.quit();
  } finally {
    // Put back even if the test fails, or each later start would look for a bus that is gone.
    app.environment['DBUS_SESSION_BUS_ADDRESS'] = app.desktop.address;
    await bare.stop();
  }
  await app.restart();
  await openAiPage();
  await worksAgain();
});

test('a suspension holds a device that was paired by a code until its next start', async () => {
  const { accounts } = app.server.server;
  const { id } = app.server.account();
  accounts.change(id, { status: 'suspended' });
  await shows('account is suspended');
  accounts.change(id, { status: 'active' });
  // Making the account active again does not free the running application, so the restart stands
  // before the check.
  await app.restart();
  await openAiPage();
  await worksAgain();
});

// Last, and without `app.ui`: the test's own line to the browser does not outlive a sleep.
test('sleep and wake', async () => {
  const link = await app.server.link();
  office.sleeps(true);
  // Code 1000 is an orderly close, so the application said goodbye itself and the hub did not
  // merely lose it.
  expect(await link.closed).toEqual({ code: 1_000, reason: 'suspend' });
  const picture = await app.picture();
  if (PICTURES) writeFileSync(join(PICTURES, 'hub-asleep.png'), picture);
  // Set up while the computer still sleeps, so that the link made on waking cannot be missed.
  const next = new Promise<Link>(app.server.server.hub.links.onUp);
  office.sleeps(false);
  await next;
  expect(await app.server.command('service.list')).toMatchObject({ ok: true });
  expect(app.log()).toContain('sistem/jaringan kembali');
});
