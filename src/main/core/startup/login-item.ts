// Opens the application at login, or no longer. A choice that the user made outside the application is respected.
import type { App } from '../../../host/api';
import type { Logger } from '../../base/logging/log';
import { type AutostartState, createAutostartEntry } from './autostart-entry';
import { AUTOSTART_ARG, resolveStartCommand } from './start-command';

export type LoginItemOutcome = 'skipped' | 'kept' | 'removed_by_user' | 'written' | 'failed';
export type LoginItemChange = {
  /** Leaves an entry as the user has set it in the system. */
  keepsUserChoice?: boolean;
  /** An updated image has a new name. */
  program?: string;
};

export type LoginItemDeps = {
  app: Pick<App, 'platform' | 'isPackaged' | 'executable' | 'arguments' | 'loginItem' | 'setLoginItem'>;
  environment: Readonly<Record<string, string | undefined>>;
  log: Pick<Logger, 'warn'>;
};

const OUTCOME_OF_ENTRY: Partial<Record<AutostartState, LoginItemOutcome>> = {
  disabled: 'kept',
  unknown: 'kept',
  missing: 'removed_by_user', // or never written, as by a development build: in doubt nothing starts unasked
};

export type LoginItem = ReturnType<typeof createLoginItem>;

export function createLoginItem({ app, environment, log }: LoginItemDeps) {
  // Windows finds the entry by its arguments; macOS knows none.
  const own = app.platform === 'win32' ? { arguments: [AUTOSTART_ARG] } : {};

  function applyEntry(isOn: boolean, { keepsUserChoice, program }: LoginItemChange): LoginItemOutcome {
    const entry = createAutostartEntry(environment);
    const outcome = isOn && keepsUserChoice ? OUTCOME_OF_ENTRY[entry.state()] : undefined;
    if (outcome) return outcome;
    const command = resolveStartCommand(app, environment);
    if (isOn) entry.write([program ?? command.program, ...command.script, AUTOSTART_ARG]);
    else entry.remove();
    return 'written';
  }

  function applyItem(isOn: boolean, { keepsUserChoice }: LoginItemChange): LoginItemOutcome {
    if (isOn && keepsUserChoice && app.loginItem(own).openAtLogin) return 'kept';
    app.setLoginItem({ openAtLogin: isOn, ...own });
    return 'written';
  }

  return Object.freeze({
    apply(isOn: boolean, change: LoginItemChange = {}): LoginItemOutcome {
      if (!app.isPackaged) return 'skipped'; // a development build would put itself in the place of the real one
      try {
        return app.platform === 'linux' ? applyEntry(isOn, change) : applyItem(isOn, change);
      } catch (err) {
        log.warn('pengaturan jalankan saat login gagal diterapkan', { err });
        return 'failed';
      }
    },
  });
}

export const wasLaunchedAtLogin = (app: Pick<App, 'platform' | 'arguments' | 'wasOpenedAtLogin'>): boolean =>
  app.platform === 'darwin' ? app.wasOpenedAtLogin : app.arguments.includes(AUTOSTART_ARG);
