// The colours that the window and the service views have before their pages paint. The splash has its own.
import type { Theme, ThemeSource } from '../../../host/api';

export type ThemeColors = {
  background: string;
  titleBar: string;
  /** Of the caption buttons. */
  symbol: string;
  /** Behind the page of a service. */
  view: string;
};
export type ResolvedTheme = 'dark' | 'light';

export const THEME_COLORS: Readonly<Record<ResolvedTheme, ThemeColors>> = Object.freeze({
  dark: { background: '#0a0a0f', titleBar: '#0a0a0f', symbol: '#ededf2', view: '#101016' },
  light: { background: '#ebebf1', titleBar: '#ebebf1', symbol: '#16161d', view: '#f8f8fb' },
});

export function resolveTheme(setting: ThemeSource, systemPrefersDark: boolean): ResolvedTheme {
  if (setting !== 'system') return setting;
  return systemPrefersDark ? 'dark' : 'light';
}

export const currentThemeColors = (setting: ThemeSource, theme: Pick<Theme, 'prefersDark'>) =>
  THEME_COLORS[resolveTheme(setting, theme.prefersDark)];

/** The colour scheme that all pages see. */
export function applyThemeSource(setting: ThemeSource, theme: Pick<Theme, 'source' | 'setSource'>): void {
  if (theme.source !== setting) theme.setSource(setting);
}
