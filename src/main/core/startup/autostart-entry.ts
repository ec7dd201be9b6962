// The XDG autostart entry that opens the application at login on Linux.
// People also switch it off in their desktop's own settings.
import { chmodSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { formatDesktopEntry } from './desktop-entry';

type Environment = Readonly<Record<string, string | undefined>>;
export type AutostartState = 'missing' | 'unknown' | 'disabled' | 'enabled';

const SWITCHED_OFF =
  /^[ \t]*(Hidden[ \t]*=[ \t]*true|(X-GNOME-Autostart-enabled|X-MATE-Autostart-enabled)[ \t]*=[ \t]*false)[ \t]*$/im;

export function createAutostartEntry(environment: Environment) {
  const settingsFolder = environment['XDG_CONFIG_HOME']?.trim() || join(homedir(), '.config');
  const path = join(settingsFolder, 'autostart', 'halvana.desktop');

  return Object.freeze({
    path,
    state(): AutostartState {
      try {
        return SWITCHED_OFF.test(readFileSync(path, 'utf8')) ? 'disabled' : 'enabled';
      } catch (error) {
        return (error as NodeJS.ErrnoException).code === 'ENOENT' ? 'missing' : 'unknown';
      }
    },
    /** `command`: the program and its arguments. */
    write(command: readonly string[]) {
      const entry = formatDesktopEntry(command, ['X-GNOME-Autostart-enabled=true']);
      mkdirSync(dirname(path), { recursive: true });
      writeFileSync(path, entry);
      chmodSync(path, 0o644);
    },
    remove: () => rmSync(path, { force: true }),
  });
}
