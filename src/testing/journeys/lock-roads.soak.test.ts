// The app lock's slower roads: real keys, idle time, a kill during the pause, the dashboard's order, every size of pad.
import { expect, onTestFinished, test } from 'vitest';
import { CHAT, MAIL, PIN, startLockableApplication } from '../desk/lockable-application';
import { until } from '../desk/private-desktop';
import { invoke } from '../desk/two-applications';

async function setup(options: Parameters<typeof startLockableApplication>[0]) {
  const desk = await startLockableApplication({ hasPin: true, ...options });
  onTestFinished(desk.stop);
  return desk;
}

test('real keys lock and unlock; a popup and an open menu go too; idle time locks', { timeout: 240_000 }, async () => {
  const desk = await setup({ isAttached: false, settings: { lock: { autoLockMinutes: 1, lockOnStart: false } } });
  const { app, screen } = desk;
  const locks = () => app.log().split('aplikasi dikunci').length - 1;
  async function unlock() {
    await until(async () => (await screen.count(0x334155)) > 100, 'the lock on the logo');
    await app.xdotool('type', '--delay', 60, PIN);
  }
  await desk.shows('chat');
  await app.xdotool('mousemove', 800, 500, 'click', 1, 'sleep', 0.5, 'key', 'ctrl+shift+l');
  await desk.hides('chat');
  await unlock();
  await desk.shows('chat');

  const besideTile = { x: 190, y: 230, width: 60, height: 30 };
  await app.xdotool('mousemove', 120, 221, 'click', 3);
  await until(async () => (await screen.count(0xff00ff, besideTile)) === 0, 'the menu');
  await app.xdotool('key', 'ctrl+shift+l');
  await desk.hides('chat');
  await unlock(); // a menu that was left open would take the keys
  await until(async () => (await screen.count(0xff00ff, besideTile)) === 1_800, 'the page without its menu');

  await app.xdotool('mousemove', 800, 500, 'click', 1, 'sleep', 0.5, 'key', 'F8');
  await desk.shows('popup');
  await desk.clickInTray('Lock now');
  await desk.hides('popup');
  await desk.hides('chat');
  await unlock();
  await desk.shows('popup');

  const before = locks();
  await until(() => locks() > before, 'the idle lock', 150_000);
  await desk.hides('popup');
  expect(desk.loads.filter((page) => page !== 'mail')).toEqual(['chat', 'popup']);
});

test('the pad takes the PIN in every way and size', { timeout: 240_000 }, async () => {
  const { app } = await setup({});
  const pad = () => app.ui.getByTestId('unlock-surface');
  const ways = {
    keyboard: () => app.xdotool('type', '--delay', 40, PIN),
    'number block': () => app.xdotool('key', '--delay', 40, ...[...PIN].map((digit) => `KP_${digit}`)),
    async keypad() {
      for (const name of PIN) await pad().getByRole('button', { name, exact: true }).click();
    },
    async paste() {
      await app.ui.evaluate(`navigator.clipboard.writeText('204-816')`);
      await app.xdotool('key', 'ctrl+v');
    },
  };
  for (const [size, height, width] of [
    ['L', 700, 900],
    ['M', 560, 900],
    ['S', 460, 900],
    ['XS', 380, 700],
    ['XSN', 400, 420],
  ] as const) {
    for (const [way, enter] of Object.entries(ways)) {
      await invoke(app, 'lock:lockNow');
      await pad().evaluate(
        (box, style) => box.setAttribute('style', style),
        `flex:none;height:${height}px;width:${width}px`,
      );
      await pad()
        .and(app.ui.locator(`[data-size="${size}"]`))
        .waitFor();
      await until(() => app.ui.evaluate('document.hasFocus()'), 'the keyboard in the pad');
      await enter();
      await until(async () => (await pad().count()) === 0, `an unlock by ${way} in size ${size}`);
    }
  }
});

test('both settings pages; biometrics; a lock from the web dashboard; a kill', { timeout: 240_000 }, async () => {
  const { app } = await setup({
    server: 'own',
    settings: { lock: { lockOnStart: false } },
    environment: { HV_TEST_BIOMETRIC: 'cancel,ok' },
  });
  const pad = () => app.ui.getByTestId('unlock-surface');
  await app.ui.locator(`[data-service-id="${MAIL}"]`).first().click({ button: 'right' });
  await app.ui.getByRole('menuitem', { name: /settings/i }).click();
  await app.ui.getByRole('tab', { name: 'Privacy' }).click();
  await app.ui.getByRole('switch', { name: 'Service lock' }).click();
  await app.ui.getByTestId('service-settings-locked').locator('input').pressSequentially(PIN);
  await app.ui.getByRole('tab', { name: 'Privacy' }).click();
  await app.ui.getByRole('button', { name: 'Lock settings' }).click();
  await app.ui.getByRole('switch', { name: 'Lock Chat' }).click();
  await app.ui.getByRole('switch', { name: 'Lock Mail' }).click();
  await app.ui.getByTestId('lock-confirm').locator('input').pressSequentially(PIN);
  await app.ui.getByTestId('lock-confirm').waitFor({ state: 'detached' });
  expect(await invoke(app, 'lock:status')).toMatchObject({ lockedServices: [CHAT], protectedServices: [CHAT] });
  await app.ui.getByRole('tab', { name: 'App lock' }).click();
  await app.ui.getByRole('switch', { name: 'Unlock with Windows Hello' }).click();
  await app.ui.getByTestId('lock-confirm').locator('input').pressSequentially(PIN);
  await app.ui.getByRole('switch', { name: /automatically/ }).click();

  // The dashboard locks the whole application, also where only services are protected.
  await invoke(app, 'settings:update', { lock: { app: false } });
  await invoke(app, 'account:loginStart');
  await until(() => app.server.server.hub.links.list().length > 0, 'the link', 60_000);
  await invoke(app, 'account:setWebControl', true);
  await until(
    async () =>
      (await app.server.command('app.lock', { origin: 'web' }).catch(() => null)) &&
      (await invoke<{ locked: boolean }>(app, 'lock:status')).locked,
    'the lock',
  );
  const screen = app.ui.getByTestId('app-lock-screen');
  for (const _prompt of ['cancel', 'ok'])
    await screen.getByRole('button', { name: 'Unlock with Windows Hello' }).click();
  await app.ui.getByRole('heading', { name: 'Chat is locked' }).waitFor();

  for (let tries = 0; tries < 5; tries++)
    await pad().and(app.ui.locator(':not([data-phase=verifying])')).locator('input').pressSequentially('909090');
  await app.ui.getByText('Too many attempts').waitFor();
  await app.kill();
  await app.start();
  await app.ui
    .getByText(/Try again in \d+ s/)
    .first()
    .waitFor();
  expect(await invoke(app, 'lock:unlock', PIN)).toMatchObject({ ok: false, reason: 'throttled' });
});
