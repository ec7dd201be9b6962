// Holds the privacy screen's shortcut: always in the window, and on the whole desktop if the user wants that.
import type { GlobalShortcuts } from '../../../host/api';
import type { Settings } from '../../../shared/app/settings';
import { attempt } from '../../../shared/base/attempt';
import type { Lang } from '../../../shared/base/language';
import type { PrivacyScreenStatus } from '../../../shared/privacy/privacy-screen-status';
import { type PrivacyShortcutPlatform, validatePrivacyShortcut } from '../../../shared/privacy/privacy-shortcut';
import type { Logger } from '../../base/logging/log';
import { t } from '../../base/texts/texts';
import type { Keyboard } from '../../desktop/shortcuts/keyboard';
import { shortcutBindings } from './shortcut-bindings';

type KeySettings = Pick<Settings['privacyScreen'], 'enabled' | 'shortcut' | 'global'>;

export type PrivacyKeyDeps = {
  platform: PrivacyShortcutPlatform;
  keyboard: Pick<Keyboard, 'bind'>;
  globalShortcuts: GlobalShortcuts;
  /** Somebody records another key, and hears of this one. */
  isForRecorder: () => boolean;
  notifyUser: (message: string) => void;
  lang: () => Lang;
  log: Pick<Logger, 'warn'>;
};
export type PrivacyKey = ReturnType<typeof createPrivacyKey>;

export function createPrivacyKey(deps: PrivacyKeyDeps) {
  const { platform, keyboard, globalShortcuts, isForRecorder, notifyUser, lang, log } = deps;
  let inWindow: string | null = null;
  let onDesktop: { accelerator: string; problem: 'invalid' | 'conflict' | null } | null = null;
  let toldOf: string | null = null;

  function bindInWindow(accelerator: string | null) {
    if (accelerator === inWindow) return;
    inWindow = accelerator;
    keyboard.bind('privacy-screen', accelerator === null ? [] : shortcutBindings(accelerator, platform));
  }

  function leaveDesktop() {
    const held = onDesktop?.problem === null ? onDesktop.accelerator : null;
    onDesktop = null;
    if (held === null) return;
    attempt(
      () => globalShortcuts.unregister(held),
      (err) => log.warn('pintasan global Layar Privasi gagal dilepas', { err }),
    );
  }

  function register(accelerator: string, onPressed: () => void) {
    try {
      if (globalShortcuts.register(accelerator, () => isForRecorder() || onPressed())) return null;
      log.warn('pintasan global Layar Privasi sudah dipakai aplikasi lain', { accelerator });
      return 'conflict';
    } catch (err) {
      log.warn('pintasan global Layar Privasi tidak sah', { accelerator, err });
      return 'invalid';
    }
  }

  function bindOnDesktop(accelerator: string | null, onPressed: () => void) {
    if (accelerator === onDesktop?.accelerator) return;
    leaveDesktop();
    if (accelerator === null) return;
    const problem = register(accelerator, onPressed);
    onDesktop = { accelerator, problem };
    if (problem === null || toldOf === accelerator) return;
    toldOf = accelerator;
    const text = problem === 'conflict' ? 'privacy.shortcutConflict' : 'privacy.shortcutInvalid';
    notifyUser(t(lang(), text, { accelerator }));
  }

  return Object.freeze({
    /** A press inside the window arrives as a keyboard command; `onPressed` hears those of the desktop. */
    apply({ enabled, shortcut, global }: KeySettings, onPressed: () => void) {
      const verdict = validatePrivacyShortcut(shortcut, platform);
      const wanted = enabled && verdict.ok ? verdict.normalized : null;
      bindInWindow(wanted);
      bindOnDesktop(global ? wanted : null, onPressed);
    },
    release() {
      bindInWindow(null);
      leaveDesktop();
    },
    describe({ shortcut, global }: KeySettings): PrivacyScreenStatus['shortcut'] {
      const verdict = validatePrivacyShortcut(shortcut, platform);
      if (!verdict.ok) return { accelerator: shortcut, global, registered: false, problem: verdict.problem };
      const registered = global ? onDesktop?.problem === null : inWindow !== null;
      return { accelerator: verdict.normalized, global, registered, problem: onDesktop?.problem ?? null };
    },
  });
}
