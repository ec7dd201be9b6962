// Light or dark: what the user chose for the application, else what the desktop wishes.
import type { AccentColors, Theme, ThemeSource } from '../api';
import { createEventSource } from '../events';
import type { LookFact } from '../in-page/system-facts';
import { waitAtMost } from '../wait-at-most';
import type { Bus } from './bus';

export type ThemeDeps = {
  bus: Bus;
  onError: (error: unknown) => void;
};

const SETTINGS = {
  service: 'org.freedesktop.portal.Desktop',
  path: '/org/freedesktop/portal/desktop',
  interface: 'org.freedesktop.portal.Settings',
};
const COLOUR_SCHEME = ['org.freedesktop.appearance', 'color-scheme'] as const;
/** XFCE has no other wish than the name of its theme, such as "Greybird-dark". */
const THEME_NAME = ['org.gnome.desktop.interface', 'gtk-theme'] as const;
const START_WAITS_MS = 150;
const [NO_WISH, DARK] = [0, 1]; // 2 is light

export function createTheme({ bus, onError }: ThemeDeps) {
  const changed = createEventSource(onError);
  let source: ThemeSource = 'system';
  let systemPrefersDark = false;
  let isToldByDesktop = false;
  let accent: AccentColors | null = null;
  let animation: Theme['animation'] = null;

  const prefersDark = () => (source === 'system' ? systemPrefersDark : source === 'dark');

  function change(apply: () => void) {
    const describe = () => JSON.stringify([source, prefersDark(), animation]);
    const before = describe();
    apply();
    if (describe() !== before) changed.emit();
  }

  const theme: Theme = Object.freeze({
    get source() {
      return source;
    },
    setSource(next: ThemeSource) {
      change(() => {
        source = next;
      });
    },
    get prefersDark() {
      return prefersDark();
    },
    get accent() {
      return accent;
    },
    setAccent(next: AccentColors) {
      accent = next;
    },
    get animation() {
      return animation;
    },
    onChanged: changed.listen,
  });

  return Object.freeze({
    theme,
    /** Asks the desktop before the browser runs, so that the first window has the right colours. */
    async start() {
      if (!bus.hasService(SETTINGS.service)) return;
      const told = new Map<string, unknown>();
      const note = (key: string, value: unknown) => {
        const scheme = told.set(key, value).get(COLOUR_SCHEME[1]);
        if (scheme === undefined) return;
        isToldByDesktop = true;
        const hasDarkTheme = /dark$/i.test(String(told.get(THEME_NAME[1])));
        change(() => {
          systemPrefersDark = scheme === DARK || (scheme === NO_WISH && hasDarkTheme);
        });
      };
      const wishes = [THEME_NAME, COLOUR_SCHEME];
      bus.follow({ ...SETTINGS, member: 'SettingChanged' }, ({ args: [namespace, key, value] }) => {
        if (wishes.some((wish) => namespace === wish[0] && key === wish[1])) note(String(key), value);
      });
      const answers = wishes.map(async (wish) => {
        const [value] = await bus.call({ ...SETTINGS, member: 'Read', signature: 'ss', args: wish });
        note(wish[1], value);
      });
      await waitAtMost(START_WAITS_MS, Promise.allSettled(answers)); // some desktops lack such a setting
    },
    /** What the browser found out; the desktop's own word counts more. */
    updateLook({ prefersDark: isDark, prefersReducedMotion }: LookFact) {
      change(() => {
        if (!isToldByDesktop) systemPrefersDark = isDark;
        animation = Object.freeze({ prefersReducedMotion, richAnimation: !prefersReducedMotion });
      });
    },
  });
}
