// Holds the privacy screen's shortcut: always in the window, and on the whole desktop if the user wants that.
import type { GlobalShortcuts } from '../../../host/api';
import type { Settings } from '../../../shared/app/settings';
import type { Lang } from '../../../shared/base/language';
import type { PrivacyScreenStatus } from '../../../shared/privacy/privacy-screen-status';
import { type PrivacyShortcutPlatform, validatePrivacyShortcut } from '../../../shared/privacy/privacy-shortcut';
import type { Logger } from '../../base/logging/log';
import { t } from '../../base/texts/texts';
import { createDesktopKey } from '../../desktop/shortcuts/desktop-key';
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
  log: Pick<Logger, 'info' | 'warn' | 'error'>;
};
export type PrivacyKeyListener = {
  /** Somewhere on the desktop. A press inside the window arrives as a keyboard command. */
  onPressed: () => void;
  /** The desktop has answered whether it gives the key. */
  onChanged: () => void;
};
export type PrivacyKey = ReturnType<typeof createPrivacyKey>;

export function createPrivacyKey(deps: PrivacyKeyDeps) {
  const { platform, keyboard, globalShortcuts, isForRecorder, notifyUser, lang, log } = deps;
  let inWindow: string | null = null;
  let toldOf: string | null = null;
  let listener: PrivacyKeyListener | null = null;

  const desktopKey = createDesktopKey({
    shortcuts: globalShortcuts,
    onPressed: () => void (isForRecorder() || listener?.onPressed()),
    onAnswer(problem, accelerator) {
      listener?.onChanged();
      if (problem === null || toldOf === accelerator) return;
      toldOf = accelerator;
      const text = problem === 'conflict' ? 'privacy.shortcutConflict' : 'privacy.shortcutInvalid';
      notifyUser(t(lang(), text, { accelerator }));
    },
    log,
  });

  function bindInWindow(accelerator: string | null) {
    if (accelerator === inWindow) return;
    inWindow = accelerator;
    keyboard.bind('privacy-screen', accelerator === null ? [] : shortcutBindings(accelerator, platform));
  }

  return Object.freeze({
    apply({ enabled, shortcut, global }: KeySettings, next: PrivacyKeyListener) {
      listener = next;
      const verdict = validatePrivacyShortcut(shortcut, platform);
      const wanted = enabled && verdict.ok ? verdict.normalized : null;
      bindInWindow(wanted);
      desktopKey.choose(global ? wanted : null);
    },
    release() {
      bindInWindow(null);
      desktopKey.choose(null);
    },
    describe({ shortcut, global }: KeySettings): PrivacyScreenStatus['shortcut'] {
      const verdict = validatePrivacyShortcut(shortcut, platform);
      if (!verdict.ok) return { accelerator: shortcut, global, registered: false, problem: verdict.problem };
      const registered = global ? desktopKey.isHeld() : inWindow !== null;
      return { accelerator: verdict.normalized, global, registered, problem: desktopKey.problem() };
    },
  });
}
