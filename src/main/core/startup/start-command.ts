// How the application can be started once more: an image starts by itself, everything else is a program and its script.
import type { App } from '../../../host/api';

/** Marks a start at login, which may stay in the tray. */
export const AUTOSTART_ARG = '--autostart';

export type StartCommand = {
  /** The image file, when the application runs from one. */
  image: string | null;
  program: string;
  /** What the program needs to find the application. */
  script: readonly string[];
  /** What this run was started with, except for the mark of a start at login. */
  words: readonly string[];
};

export function resolveStartCommand(
  { executable, arguments: [script, ...words] }: Pick<App, 'executable' | 'arguments'>,
  environment: Readonly<Record<string, string | undefined>>,
): StartCommand {
  const image = environment['APPIMAGE'] || null;
  return {
    image,
    program: image ?? executable,
    script: image || script === undefined ? [] : [script],
    words: words.filter((word) => word !== AUTOSTART_ARG),
  };
}
