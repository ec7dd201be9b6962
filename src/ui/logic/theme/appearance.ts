// The look of the page, as attributes on its root element: the style sheet hangs every colour and size on them.
import { ACCENTS } from '../../../shared/app/accents';
import type { Settings } from '../../../shared/app/settings';

export type Theme = 'dark' | 'light';
export type Appearance = Pick<Settings['appearance'], 'accent' | 'density' | 'reduceMotion'>;

const THEME_KEY = 'hv.theme';
const APPEARANCE_KEY = 'hv.appearance';
const MOTION = { on: 'reduce', off: 'full', system: 'system' } as const;

export const resolveTheme = (setting: Settings['theme'], isSystemDark: boolean): Theme =>
  setting === 'system' ? (isSystemDark ? 'dark' : 'light') : setting;

export const isReducedMotion = (setting: Appearance['reduceMotion'], isWantedBySystem: boolean): boolean =>
  setting === 'system' ? isWantedBySystem : setting === 'on';

export function writeAppearanceAttributes(element: HTMLElement, { accent, density, reduceMotion }: Appearance) {
  element.dataset.accent = accent;
  element.dataset.density = density;
  element.dataset.motion = MOTION[reduceMotion];
}

export function writeThemeAttribute(element: HTMLElement, theme: Theme) {
  element.dataset.theme = theme;
  element.style.colorScheme = theme;
}

/** Null unless every field is valid: half of an old look would be a look that nobody chose. */
export function parseAppearance(text: string | null): Appearance | null {
  try {
    const { accent, density, reduceMotion } = JSON.parse(text ?? 'null');
    const isValid =
      ACCENTS.includes(accent) &&
      (density === 'comfortable' || density === 'compact') &&
      typeof reduceMotion === 'string' &&
      Object.hasOwn(MOTION, reduceMotion);
    return isValid ? { accent, density, reduceMotion: reduceMotion as Appearance['reduceMotion'] } : null;
  } catch {
    return null;
  }
}

function stored(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null; // the page then starts in the default look
  }
}

function store(key: string, value: string) {
  try {
    localStorage.setItem(key, value);
  } catch {
    // only the next start's first moment looks different
  }
}

export const storeTheme = (theme: Theme) => store(THEME_KEY, theme);
export const storeAppearance = ({ accent, density, reduceMotion }: Appearance) =>
  store(APPEARANCE_KEY, JSON.stringify({ accent, density, reduceMotion }));

// Both run when the page's main module loads, before anything is drawn, so that the window opens in its last look.

export function restoreTheme() {
  const theme = stored(THEME_KEY);
  if (theme === 'dark' || theme === 'light') writeThemeAttribute(document.documentElement, theme);
}

export function restoreAppearance() {
  const appearance = parseAppearance(stored(APPEARANCE_KEY));
  if (appearance) writeAppearanceAttributes(document.documentElement, appearance);
}
