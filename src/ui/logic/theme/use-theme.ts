// Keeps the page's look in step with the settings and the system. The first two hooks belong to the application's root.
import { useEffect, useRef, useSyncExternalStore } from 'react';
import { useAppStore } from '../../state/store/app-store';
import {
  isReducedMotion,
  resolveTheme,
  storeAppearance,
  storeTheme,
  type Theme,
  writeAppearanceAttributes,
  writeThemeAttribute,
} from './appearance';

const ask = (query: string) => (typeof matchMedia === 'function' ? matchMedia(query) : null);

/** Dark also where the page cannot ask. */
export const systemPrefersDark = (): boolean => ask('(prefers-color-scheme: dark)')?.matches ?? true;

function onSystemThemeChange(listener: () => void) {
  const scheme = ask('(prefers-color-scheme: dark)');
  scheme?.addEventListener('change', listener);
  return () => scheme?.removeEventListener('change', listener);
}

export const prefersReducedMotion = (): boolean =>
  isReducedMotion(
    useAppStore.getState().settings.appearance.reduceMotion,
    ask('(prefers-reduced-motion: reduce)')?.matches ?? false,
  );

export function useResolvedTheme(): Theme {
  const setting = useAppStore((state) => state.settings.theme);
  const isSystemDark = useSyncExternalStore(onSystemThemeChange, systemPrefersDark);
  return resolveTheme(setting, isSystemDark);
}

/** Paints the theme of the settings. Until they are known the restored look stays. */
export function useTheme(): Theme {
  const theme = useResolvedTheme();
  const isReady = useAppStore((state) => state.phase === 'ready');
  const latest = useRef(theme);
  latest.current = theme;

  useEffect(() => {
    if (!isReady) return;
    storeTheme(theme);
    const root = document.documentElement;
    const before = root.dataset.theme;
    if (before === theme) return;
    const paint = () => writeThemeAttribute(root, latest.current); // a fade begins late, and it may have changed back
    // Without hardware acceleration the fade is not seen, but the window stands still for it.
    const isFading = before && root.dataset['effects'] !== 'lite' && !prefersReducedMotion();
    if (isFading && 'startViewTransition' in document) document.startViewTransition(paint);
    else paint();
  }, [isReady, theme]);

  return theme;
}

/** Paints accent, density and motion of the settings. */
export function applyAppearance() {
  const isReady = useAppStore((state) => state.phase === 'ready');
  const { accent, density, reduceMotion } = useAppStore((state) => state.settings.appearance);

  useEffect(() => {
    if (!isReady) return;
    writeAppearanceAttributes(document.documentElement, { accent, density, reduceMotion });
    storeAppearance({ accent, density, reduceMotion });
  }, [isReady, accent, density, reduceMotion]);
}
