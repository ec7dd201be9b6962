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
const START_WAITS_MS = 150;
const DARK = 1; // 2 is light, 0 no wish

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
      const apply = (scheme: unknown) => {
        isToldByDesktop = true;
        change(() => {
          systemPrefersDark = scheme === DARK;
        });
      };
      bus.follow({ ...SETTINGS, member: 'SettingChanged' }, ({ args: [namespace, key, value] }) => {
        if (namespace === COLOUR_SCHEME[0] && key === COLOUR_SCHEME[1]) apply(value);
      });
      const ask = { ...SETTINGS, member: 'Read', signature: 'ss', args: COLOUR_SCHEME };
      const answer = bus.call(ask).then(([scheme]) => apply(scheme));
      await waitAtMost(
        START_WAITS_MS,
        answer.catch(() => {}),
      ); // some desktops lack that setting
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
