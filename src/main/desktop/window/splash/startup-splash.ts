// Opens the splash while the application starts, unless the main window stays away too or privacy forbids it.
import type { Host, Theme } from '../../../../host/api';
import type { Settings } from '../../../../shared/app/settings';
import { resolveLang } from '../../../../shared/base/language';
import type { TestOverrides } from '../../../base/development/test-overrides';
import type { Logger } from '../../../base/logging/log';
import type { Timers } from '../../../base/timing/timers';
import type { StartState } from '../first-show';
import { resolveTheme } from '../theme-colors';
import { SPLASH_COLORS } from './splash-colors';
import type { SplashMotion } from './splash-motion';
import { splashHtml } from './splash-page';
import { placeSplash } from './splash-placement';
import { createSplash, type Splash } from './splash-window';

export const SPLASH_MOTION_MS = 1_350; // the last dot has popped, plus a moment
const STILL_MS = 400; // against flicker only

/** The longest that the start waits for the splash to appear. */
export const SPLASH_SHOW_WAIT_MS = 600;

export type SplashFacts = {
  isEnabled: boolean;
  launchedAtLogin: boolean;
  startMinimized: boolean;
  startState: StartState;
  isPrivacyHeld: boolean;
};

export function shouldShowSplash(facts: SplashFacts): boolean {
  const opensInTray = facts.launchedAtLogin && facts.startMinimized;
  return facts.isEnabled && !facts.isPrivacyHeld && !opensInTray && facts.startState === null;
}

export function resolveSplashMotion(
  setting: Settings['appearance']['reduceMotion'],
  animation: Theme['animation'],
): SplashMotion {
  if (setting !== 'system') return setting === 'on' ? 'reduce' : 'full';
  const isUnwanted = animation !== null && (animation.prefersReducedMotion || !animation.richAnimation);
  return isUnwanted ? 'reduce' : 'system';
}

export type StartupSplashOptions = {
  host: Pick<Host, 'app' | 'createWindow' | 'displays' | 'theme'>;
  timers: Timers;
  log: Logger;
  settings: Settings;
  launchedAtLogin: boolean;
  startState: StartState;
  /** Of window-state.json. */
  statePath: string;
  overrides: Pick<TestOverrides, 'splash' | 'splashMinMs'>;
  /** The privacy screen was on when the application restarted. */
  isPrivacyHeld: () => boolean;
};

/** Null when there is none; the application starts the same way without it. */
export function openStartupSplash(options: StartupSplashOptions): Splash | null {
  const { host, timers, log, settings, overrides } = options;
  const facts: SplashFacts = {
    isEnabled: overrides.splash,
    launchedAtLogin: options.launchedAtLogin,
    startMinimized: settings.startMinimized,
    startState: options.startState,
    isPrivacyHeld: readPrivacyHold(options.isPrivacyHeld),
  };
  if (!shouldShowSplash(facts)) {
    log.info('layar pembuka dilewati', {
      enabled: facts.isEnabled,
      at_login: facts.launchedAtLogin,
      start_minimized: facts.startMinimized,
      start_state: facts.startState,
      privacy: facts.isPrivacyHeld,
    });
    return null;
  }
  try {
    const theme = resolveTheme(settings.theme, host.theme.prefersDark);
    const motion = resolveSplashMotion(settings.appearance.reduceMotion, host.theme.animation);
    const html = splashHtml({
      lang: resolveLang(settings.language, host.app.locale),
      theme,
      version: host.app.version,
      motion,
      effectsLite: !host.app.hasHardwareAcceleration,
    });
    return createSplash({
      host,
      timers,
      log,
      html,
      bounds: placeSplash(options.statePath, host.displays),
      background: SPLASH_COLORS[theme].background,
      minimumVisibleMs: overrides.splashMinMs ?? (motion === 'reduce' ? STILL_MS : SPLASH_MOTION_MS),
    });
  } catch (err) {
    log.warn('layar pembuka gagal dibuat; start tanpa layar pembuka', { err });
    return null;
  }
}

function readPrivacyHold(isPrivacyHeld: () => boolean): boolean {
  try {
    return isPrivacyHeld();
  } catch {
    return true;
  }
}
