// The one key combination that shows or hides the window from any application.
import type { GlobalShortcuts } from '../../../host/api';
import type { Lang } from '../../../shared/base/language';
import type { Logger } from '../../base/logging/log';
import type { SettingsService } from '../../base/settings/settings-service';
import { t } from '../../base/texts/texts';
import { checkAccelerator } from './check-accelerator';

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
  let wanted: string | null = null;
  let registered: string | null = null;

  function release() {
    if (registered === null) return;
    try {
      shortcuts.unregister(registered);
    } catch (err) {
      log.warn('pintasan global gagal dilepas', { err });
    }
    registered = null;
  }

  function press() {
    try {
      onPressed();
    } catch (err) {
      log.error('aksi pintasan global gagal', { err });
    }
  }

  function register(accelerator: string): 'ok' | 'invalid' | 'taken' {
    const verdict = checkAccelerator(accelerator);
    if (verdict !== 'ok') {
      log.warn('pintasan global tidak valid', { accelerator, problem: verdict });
      return 'invalid';
    }
    try {
      return shortcuts.register(accelerator, press) ? 'ok' : 'taken';
    } catch (err) {
      log.warn('pintasan global ditolak sistem', { accelerator, err });
      return 'invalid';
    }
  }

  return Object.freeze({
    /** Follows the setting. A combination that did not work is tried again only when the setting has changed. */
    apply() {
      const { enabled, accelerator } = settings.get().globalShortcut;
      const next = enabled ? accelerator : null;
      if (next === wanted) return;
      wanted = next;
      release();
      if (next === null) return;
      const result = register(next);
      if (result === 'ok') {
        registered = next;
        log.info('pintasan global terdaftar', { accelerator });
        return;
      }
      if (result === 'taken') log.warn('pintasan global sudah dipakai aplikasi lain', { accelerator });
      const text = result === 'taken' ? 'shortcut.globalConflict' : 'shortcut.globalInvalid';
      tellProblem(t(lang(), text, { accelerator }));
    },
    dispose() {
      wanted = null;
      release();
    },
  });
}
