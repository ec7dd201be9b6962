// The XDG autostart entry (freedesktop.org Desktop Entry format) that opens the application at login on Linux.
// People also switch it off in their desktop's own settings.
import { chmodSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { APP_NAME } from '../../../shared/base/identifiers';

type Environment = Readonly<Record<string, string | undefined>>;
export type AutostartState = 'missing' | 'unknown' | 'disabled' | 'enabled';

const SWITCHED_OFF =
  /^[ \t]*(Hidden[ \t]*=[ \t]*true|(X-GNOME-Autostart-enabled|X-MATE-Autostart-enabled)[ \t]*=[ \t]*false)[ \t]*$/im;

/** Desktops read it as a quoted string and then look for codes such as "%f" in it. */
const quoteWord = (word: string) => `"${word.replace(/["`$\\]/g, '\\$&').replaceAll('%', '%%')}"`;

export function formatAutostartEntry([program = '', ...words]: readonly string[]): string {
  if ([program, ...words].some((word) => /[\r\n]/.test(word))) {
    throw new Error('a start entry cannot name a program with a line break in its path');
  }
  const isPlainPath = /^\/[^\\$\0-\x1f\x7f]*$/.test(program);
  return `${[
    '[Desktop Entry]',
    'Type=Application',
    `Name=${APP_NAME}`,
    `Exec=${[program, ...words].map(quoteWord).join(' ')}`,
    ...(isPlainPath ? [`TryExec=${program}`] : []),
    'Terminal=false',
    'X-GNOME-Autostart-enabled=true',
  ].join('\n')}\n`;
}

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
      const entry = formatAutostartEntry(command);
      mkdirSync(dirname(path), { recursive: true });
      writeFileSync(path, entry);
      chmodSync(path, 0o644);
    },
    remove: () => rmSync(path, { force: true }),
  });
}
