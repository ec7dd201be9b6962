// The application's own entry in a Linux desktop's menu. By it the desktop also knows whose a window is: it gives that
// the icon, the number of unread messages, and a place in the dock.
import { accessSync, constants, copyFileSync, existsSync, mkdirSync, readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import type { App } from '../../../host/api';
import { attempt } from '../../../shared/base/attempt';
import { APP_NAME } from '../../../shared/base/identifiers';
import type { Logger } from '../../base/logging/log';
import { writeAtomic } from '../../base/storage/atomic-write';
import { formatDesktopEntry } from './desktop-entry';
import { resolveStartCommand } from './start-command';

/** Other programs of the desktop read them, too. */
const READABLE = 0o644;
const HIDDEN = /^[ \t]*(Hidden|NoDisplay)[ \t]*=[ \t]*true[ \t]*$/im;
/** What `npm start` runs; the application by itself would find no server. */
const PROJECT_START = 'scripts/start.mjs';

export type MenuEntryDeps = {
  app: Pick<App, 'platform' | 'isPackaged' | 'executable' | 'arguments' | 'appFolder'>;
  environment: Readonly<Record<string, string | undefined>>;
  log: Pick<Logger, 'warn'>;
};

/** Written at each start: the application may have moved. */
export function writeMenuEntry({ app, environment, log }: MenuEntryDeps): void {
  if (app.platform !== 'linux') return;
  const command = resolveCommand(app, environment);
  if (!command) return;
  const dataFolder = environment['XDG_DATA_HOME']?.trim() || join(homedir(), '.local/share');
  const path = join(dataFolder, 'applications/halvana.desktop');
  const icon = join(dataFolder, 'icons/hicolor/512x512/apps/halvana.png');
  try {
    const known = existsSync(path) ? readFileSync(path, 'utf8') : '';
    if (HIDDEN.test(known) || (!app.isPackaged && isOfRelease(known))) return;
    const entry = formatDesktopEntry(
      command,
      [
        `Icon=${icon}`, // a release unpacks its own into a folder that goes with the next update
        `StartupWMClass=${APP_NAME}`,
        'Categories=Network;InstantMessaging;',
      ],
      command.findLast(isExecutable), // of the project its script: Node stays when the project's folder goes
    );
    if (entry === known && existsSync(icon)) return;
    mkdirSync(dirname(icon), { recursive: true });
    copyFileSync(join(app.appFolder, 'resources/app-icon.png'), icon);
    writeAtomic(path, entry, READABLE);
  } catch (err) {
    log.warn('entri menu aplikasi gagal ditulis', { err });
  }
}

/** Null: whoever tries the application on data of its own finds it without the menu. */
function resolveCommand(
  app: MenuEntryDeps['app'],
  environment: MenuEntryDeps['environment'],
): readonly string[] | null {
  const { program, script } = resolveStartCommand(app, environment);
  if (app.isPackaged) return [program, ...script];
  const projectStart = join(app.appFolder, PROJECT_START);
  return environment['HV_USER_DATA'] || !existsSync(projectStart) ? null : [app.executable, projectStart];
}

/** Some archives lose that mark, and a desktop would never show an entry that needs such a file. */
function isExecutable(file: string): boolean {
  return attempt(
    () => {
      accessSync(file, constants.X_OK);
      return true;
    },
    () => false,
  );
}

/** The project leaves it alone, unless that release is gone. */
function isOfRelease(entry: string): boolean {
  const program = entry.match(/^TryExec=(.*)$/m)?.[1];
  return program !== undefined && !entry.includes(PROJECT_START) && existsSync(program);
}
