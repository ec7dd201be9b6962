// The one key combination that shows or hides the window from any application.
import type { GlobalShortcuts } from '../../../host/api';
import type { Lang } from '../../../shared/base/language';
import type { Logger } from '../../base/logging/log';
import type { SettingsService } from '../../base/settings/settings-service';
import { t } from '../../base/texts/texts';
import { createDesktopKey } from './desktop-key';

export type GlobalShortcutDeps = {
  shortcuts: GlobalShortcuts;
  settings: Pick<SettingsService, 'get'>;
  lang: () => Lang;
  log: Logger;
  onPressed: () => void;
  /** Tells the user why the combination does not work. */
  tellProblem: (message: string) => void;
};

export type GlobalShortcut = ReturnType<typeof createGlobalShortcut>;

export function createGlobalShortcut({ shortcuts, settings, lang, log, onPressed, tellProblem }: GlobalShortcutDeps) {
  const key = createDesktopKey({
    shortcuts,
    onPressed,
    onAnswer(problem, accelerator) {
      if (problem === null) return;
      const text = problem === 'conflict' ? 'shortcut.globalConflict' : 'shortcut.globalInvalid';
      tellProblem(t(lang(), text, { accelerator }));
    },
    log,
  });

  return Object.freeze({
    /** Follows the setting. */
    apply() {
      const { enabled, accelerator } = settings.get().globalShortcut;
      key.choose(enabled ? accelerator : null);
    },
    dispose: () => key.choose(null),
  });
}
