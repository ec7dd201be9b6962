// The privacy screen in the whole application, as a person and their desktop see it.
import assert from 'node:assert/strict';
import { PNG } from 'pngjs';
import { expect, onTestFinished, test } from 'vitest';
import { MARKET_PATH } from '../../shared/privacy/market';
import { findAccessProblems } from '../desk/accessibility';
import { type Application, prepareApplication } from '../desk/application';
import { until } from '../desk/private-desktop';
import { startSite } from '../fixtures/test-sites';

/**
 * This id names the one service prepared below, and the test later uses it to fetch that service's
 * page.
 */
const SERVICE_ID = 'custom-000001';
/** No other part of the window has this colour. */
const PAGE = '<style>html{background:#f0f}</style><input autofocus>';
/**
 * A press that follows the last toggle too closely is not counted, so `pressKey` lets more than
 * this pass between two of them.
 */
const TOGGLE_DEBOUNCE_MS = 400;
const NOTIFIER = 'org.freedesktop.Notifications';
const PANEL = 'org.kde.StatusNotifierWatcher';

/** A desktop that writes down what it is told to show. */
async function playDesktop({ desktop }: Application) {
  // One record that the handlers change in place, so a poll of `seen.badge` reads the newest
  // value. The badge and tray item keep only the latest, while the notifications pile up in order.
  const seen = { notifications: [] as string[], badge: 0, trayItem: '' };
  // Arguments 3 and 4 of `Notify` are the summary and the body. `push` returns the new length,
  // which serves as the notification's id: the first gets 1, the second 2.
  const notify = (...args: unknown[]) => [seen.notifications.push(`${args[3]}: ${args[4]}`)];
  (await desktop.own(NOTIFIER)).serve('/org/freedesktop/Notifications', NOTIFIER, {
    methods: {
      GetCapabilities: { takes: '', gives: 'as', run: () => [['body']] },
      CloseNotification: { takes: 'u', gives: '', run() {} },
      Notify: { takes: 'susssasa{sv}i', gives: 'u', run: notify },
    },
  });
  // The connection is kept because `trayTooltip` later asks its question through it.
  const panel = await desktop.own(PANEL);
  const register = (trayItem: string) => void Object.assign(seen, { trayItem });
  panel.serve('/StatusNotifierWatcher', PANEL, {
    methods: { RegisterStatusNotifierItem: { takes: 's', gives: '', run: register } },
  });
  (await desktop.own('com.canonical.Unity')).follow(
    { interface: 'com.canonical.Unity.LauncherEntry', member: 'Update' },
    ({ args }) => {
      // The second argument arrives as pairs of name and value. An update that carries no count
      // sets the badge to 0.
      seen.badge = Object.fromEntries(args[1] as Array<[string, number]>)['count'] ?? 0;
    },
  );
  async function trayTooltip() {
    // The application registers its icon in its own time, so this waits for a name. That name is
    // then the address of the call.
    const service = await until(() => seen.trayItem, 'the tray icon');
    const place = { service, path: '/StatusNotifierItem', interface: 'org.freedesktop.DBus.Properties' };
    const [all] = await panel.call({
      ...place,
      member: 'GetAll',
      signature: 's',
      args: ['org.kde.StatusNotifierItem'],
    });
    // A tooltip is a structure of icon name, pictures, title and text, so index 2 is its title.
    // Without the property the result is undefined, and a polling caller asks again.
    return Object.fromEntries(all as Array<[string, string[]]>)['ToolTip']?.[2];
  }
  return { seen, trayTooltip };
}

async function showsService(app: Application) {
  const { data } = PNG.sync.read(await app.picture());
  // The decoded picture has four bytes a pixel, red, green, blue and alpha. These eight bytes are
  // two opaque pixels of the page's colour side by side, so one visible strip of the page is
  // enough.
  return data.includes(Buffer.from([255, 0, 255, 255, 255, 0, 255, 255]));
}

test('one key hides the chats behind a market, and only the PIN brings them back', { timeout: 240_000 }, async () => {
  const site = await startSite('Chat', PAGE);
  onTestFinished(site.stop);
  const app = await prepareApplication({
    server: 'own',
    services: [{ id: SERVICE_ID, type: 'custom', name: 'Chat', url: site.url }],
  });
  onTestFinished(app.stop);
  // The bus names are taken after preparing and before starting, so that a notifier and a tray are
  // there when the application first looks for them.
  const { seen, trayTooltip } = await playDesktop(app);
  await app.start();

  // The call travels as source text: `invoke('a', 1)` runs `hv.invoke(...["a",1])`. Only values
  // that survive JSON can be passed.
  const invoke = (...call: unknown[]) => app.ui.evaluate(`hv.invoke(...${JSON.stringify(call)})`);
  const soon = <T>(ask: () => T | Promise<T>) => expect.poll(ask, { timeout: 30_000 });
  // When no window is active the command fails. The empty title lets the poll go on instead of
  // ending the test.
  const title = () => app.xdotool('getactivewindow', 'getwindowname').catch(() => '');
  const dashboard = () => app.ui.getByTestId('market-screen');
  const marketRequests = () => app.server.requests.filter(({ path }) => path.startsWith(MARKET_PATH)).length;
  // The first press has no toggle before it, and minus infinity makes its wait end at once.
  let toggledAtMs = Number.NEGATIVE_INFINITY;
  async function pressKey(outcome: () => Promise<unknown>) {
    // The time is taken after `outcome` has been seen, not at the press, so a slow change does not
    // use up the pause before the next toggle.
    await until(() => performance.now() - toggledAtMs > TOGGLE_DEBOUNCE_MS, 'the next toggle to count');
    await app.xdotool('key', 'ctrl+grave');
    await outcome();
    toggledAtMs = performance.now();
  }

  await invoke('account:loginStart');
  await app.server.link();
  const page = await app.pageOf(SERVICE_ID);
  await page.getByRole('textbox').waitFor();
  // The variable lives as long as this document does. A reload would lose it, which the check
  // after leaving the screen relies on.
  await page.evaluate('isSameDocument = true; document.title = "(3) Chat"');
  await soon(() => seen.badge).toBe(3);
  await soon(title).toBe('Halvana');

  // It is turned on from the palette. The recorder refuses a key of the application, and that key does nothing.
  await app.ui.getByTestId('title-bar').getByRole('button').first().click();
  await app.ui.getByRole('combobox').fill('crypto');
  await app.ui.getByRole('option', { name: 'Set up Privacy Screen…' }).click();
  await app.ui.getByRole('switch', { name: 'Turn on Privacy Screen' }).click();
  await app.ui.getByTestId('shortcut-recorder').click();
  await app.ui.getByText('Press a key combination…').waitFor();
  // The key is pressed again in each round, since a single early press might come before the
  // recorder listens.
  await until(async () => {
    await app.xdotool('key', 'ctrl+k');
    return app.ui.getByText('Already used by another app.').isVisible();
  }, 'the conflict');
  // The palette offered its entries as options. None here means that the refused key did not open
  // it behind the recorder.
  assert.equal(await app.ui.getByRole('option').count(), 0);
  await app.xdotool('key', 'ctrl+grave'); // the present key stays, and does nothing else
  await app.ui.getByText('Press a key combination…').waitFor({ state: 'detached' });
  assert.equal(await dashboard().count(), 0);
  await app.ui.keyboard.press('Escape');
  // The colour has to be found once while the service shows, or its absence later would prove
  // nothing.
  await soon(() => showsService(app)).toBe(true);
  // Until the dashboard is first shown, no request for market data may reach the server.
  assert.equal(marketRequests(), 0);

  // The key, while the person types in the service.
  await until(async () => {
    // An empty field counts as not yet, so this repeats until a letter typed through the desktop
    // arrives. Only then is the next key really pressed while the service has the keyboard.
    await app.xdotool('mousemove', 720, 450, 'click', 1);
    await page.getByRole('textbox').focus();
    await app.xdotool('key', 'x');
    return page.getByRole('textbox').inputValue();
  }, 'the keyboard in the service');
  await pressKey(() => dashboard().getByTestId('chart-candles').waitFor());
  await soon(() => showsService(app)).toBe(false);
  await soon(title).toBe('Crypto Markets');
  await soon(trayTooltip).toBe('Crypto Markets');
  // The page's title still says 3; the badge drops because the screen is up.
  await soon(() => seen.badge).toBe(0);
  assert.doesNotMatch(await app.ui.locator('body').ariaSnapshot(), /Halvana|Chat/);
  assert.deepEqual(await findAccessProblems(app.ui, ['main']), []);

  // It works like a real one.
  await dashboard().getByText('Data: Sample prices').waitFor();
  await dashboard().getByRole('option', { name: /BTC/ }).press('ArrowDown');
  await dashboard().getByRole('radio', { name: 'USDT' }).click();
  // This text needs both steps before it: the arrow key moved the choice from BTC to ETH, and the
  // radio button changed the currency to USDT.
  await dashboard().getByText('ETH/USDT').waitFor();
  await dashboard().getByRole('radio', { name: 'Line' }).click();
  await dashboard().getByTestId('chart-line').waitFor();
  await dashboard().getByRole('group', { name: 'ETH price chart, 1 hour candles' }).hover();
  await dashboard().getByTestId('chart-readout').waitFor();
  await dashboard()
    .getByRole('button', { name: /^Solana SOL, / })
    .click();
  await dashboard()
    .getByRole('group', { name: /^SOL price chart/ })
    .press('End');
  await dashboard().getByTestId('chart-readout').waitFor();

  // What arrives meanwhile comes back as one notification, and the page has not reloaded.
  await page.evaluate('for (const body of ["one", "two", "three"]) new Notification("Ratna", { body })');
  // The count comes first. An empty list of notifications means something only once all three have
  // reached the application.
  await soon(() => invoke('privacyScreen:status')).toMatchObject({ heldNotifications: 3 });
  assert.deepEqual(seen.notifications, []);
  await pressKey(() => dashboard().waitFor({ state: 'detached' }));
  // The whole list is compared, so a single body that slipped through, before or after, would fail
  // here.
  await soon(() => seen.notifications).toEqual(['Chat: 3 new messages']);
  await soon(() => showsService(app)).toBe(true);
  await soon(title).toBe('Halvana');
  await soon(() => seen.badge).toBe(3);
  assert.equal(await page.evaluate('isSameDocument'), true);

  // With a PIN, a restart is no way out. Without a connection the dashboard shows what it has.
  await invoke('lock:configure', { method: 'pin', secret: '482913' });
  await invoke('settings:update', { privacyScreen: { exitRequiresAuth: true } });
  await invoke('privacyScreen:enter');
  // Switching the feature off would be a way out without the PIN, so it must be refused while the
  // screen is up.
  await assert.rejects(invoke('settings:update', { privacyScreen: { enabled: false } }));
  // Set before the restart, so that the first market request of the new run already loses its
  // connection.
  app.server.server.mischief.answer(MARKET_PATH, (request) => request.socket.destroy());
  await app.restart();
  await dashboard().getByRole('button', { name: 'Delayed' }).waitFor();
  await dashboard().getByTestId('chart-candles').waitFor();
  await soon(title).toBe('Crypto Markets');
  // Asked once, without polling: with the dashboard up, the service must already be covered.
  assert.equal(await showsService(app), false);
  await dashboard().getByRole('button', { name: 'Leave Privacy Screen' }).click();
  const prompt = app.ui.getByTestId('privacy-exit-prompt');
  // The last digit completes the PIN, and no confirming click follows.
  for (const digit of '482913') await prompt.getByRole('button', { name: digit, exact: true }).click();
  await soon(() => showsService(app)).toBe(true);
});
