// The file by which a Linux desktop starts the application, in its menu or at login (freedesktop.org Desktop Entry).
import { APP_NAME } from '../../../shared/base/identifiers';

/** Desktops read it as a quoted string and then look for codes such as "%f" in it. */
const quoteWord = (word: string) => `"${word.replace(/["`$\\]/g, '\\$&').replaceAll('%', '%%')}"`;

/**
 * `command`: the program and its arguments. `more`: lines for this kind of entry. Desktops hide the entry once `needed` is
 * gone, or can no longer be run.
 */
export function formatDesktopEntry(
  [program = '', ...words]: readonly string[],
  more: readonly string[],
  needed = program,
): string {
  if ([program, ...words].some((word) => /[\r\n]/.test(word))) {
    throw new Error('a start entry cannot name a program with a line break in its path');
  }
  // GNOME and XFCE look for the first word as it stands here, with its "%%", and would show no such entry.
  const command = [...(program.includes('%') ? ['env'] : []), program, ...words];
  const isPlainPath = /^\/[^\\$\0-\x1f\x7f]*$/.test(needed);
  return `${[
    '[Desktop Entry]',
    'Type=Application',
    `Name=${APP_NAME}`,
    `Exec=${command.map(quoteWord).join(' ')}`,
    ...(isPlainPath ? [`TryExec=${needed}`] : []),
    'Terminal=false',
    ...more,
  ].join('\n')}\n`;
}
