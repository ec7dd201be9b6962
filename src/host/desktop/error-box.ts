// Shows an error before the browser runs, or when it cannot run at all, and waits until it is closed.
import { spawnSync } from 'node:child_process';

export type ErrorBoxDeps = {
  environment: NodeJS.ProcessEnv;
  hasProgram: (name: string) => boolean;
  writeError: (text: string) => void;
};

const PROGRAMS: ReadonlyArray<readonly [name: string, args: (title: string, body: string) => string[]]> = [
  ['zenity', (title, body) => ['--error', '--no-markup', '--width=420', `--title=${title}`, `--text=${body}`]],
  ['kdialog', (title, body) => ['--title', title, '--error', body]],
  ['xmessage', (title, body) => ['-center', '-title', title, ` ${body}`]], // a leading dash would be an option
];

export function createErrorBox({ environment, hasProgram, writeError }: ErrorBoxDeps) {
  return function showErrorBox(title: string, body: string): void {
    writeError(`${title}\n${body}\n`); // also for whoever started us from a terminal or a script
    const hasScreen = Boolean(environment['DISPLAY'] || environment['WAYLAND_DISPLAY']);
    const found = hasScreen && PROGRAMS.find(([name]) => hasProgram(name));
    if (found) spawnSync(found[0], found[1](title, body), { env: environment, stdio: 'ignore' });
  };
}
