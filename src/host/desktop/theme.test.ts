import { afterEach, beforeEach, expect, test } from 'vitest';
import { startPrivateDesktop, until } from '../../testing/desk/private-desktop';
import { createTheme } from './theme';

const PORTAL = 'org.freedesktop.portal.Desktop';
const PATH = '/org/freedesktop/portal/desktop';
const SETTINGS = 'org.freedesktop.portal.Settings';
let desktop: Awaited<ReturnType<typeof startPrivateDesktop>>;
beforeEach(async () => {
  desktop = await startPrivateDesktop();
});
afterEach(() => desktop.stop());

test('follows the desktop until the user chooses for the application', async () => {
  const portal = await desktop.own(PORTAL);
  const run = (_: string, key: string) => [['v', key === 'gtk-theme' ? ['s', 'Light'] : ['u', 1]]]; // wrapped twice, as by real portals
  portal.serve(PATH, SETTINGS, { methods: { Read: { takes: 'ss', gives: 'v', run } } });

  const { theme, start, updateLook } = createTheme({ bus: await desktop.connect(), onError: () => {} });
  const heard: boolean[] = [];
  theme.onChanged(() => heard.push(theme.prefersDark));
  await start();
  updateLook({ prefersDark: false, prefersReducedMotion: true }); // the browser may know less than the desktop
  expect([theme.prefersDark, theme.animation?.prefersReducedMotion]).toEqual([true, true]);

  theme.setSource('light');
  theme.setSource('system');
  const change = ['org.freedesktop.appearance', 'color-scheme', ['u', 2]];
  portal.emit(PATH, SETTINGS, 'SettingChanged', 'ssv', change);
  await until(() => heard.length === 5, 'the desktop turning light');
  expect(heard).toEqual([true, true, false, true, false]);
});

test('a desktop without a wish, as XFCE, has the one that the name of its theme tells', async () => {
  const portal = await desktop.own(PORTAL);
  const run = (_: string, key: string) => [['v', key === 'gtk-theme' ? ['s', 'Greybird-dark'] : ['u', 0]]];
  portal.serve(PATH, SETTINGS, { methods: { Read: { takes: 'ss', gives: 'v', run } } });
  const { theme, start } = createTheme({ bus: await desktop.connect(), onError: () => {} });
  await start();
  expect(theme.prefersDark).toBe(true);
  const change = ['org.gnome.desktop.interface', 'gtk-theme', ['s', 'Greybird']];
  portal.emit(PATH, SETTINGS, 'SettingChanged', 'ssv', change);
  await until(() => !theme.prefersDark, 'the desktop turning light');
});
