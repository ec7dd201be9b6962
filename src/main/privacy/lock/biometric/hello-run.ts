// One run of the Windows Hello program. It is never left running.
import { spawn } from 'node:child_process';
import { createEndings } from '../../../../shared/base/endings';
import type { Logger } from '../../../base/logging/log';
import type { Timers } from '../../../base/timing/timers';
import type { HelloCommand } from './hello-command';

const ENV_ALLOW = ['PATH', 'Path', 'SystemRoot', 'SYSTEMROOT', 'windir', 'WINDIR', 'TEMP', 'TMP', 'LANG'];
const MAX_LINE = 4_096;
const KILL_DELAY_MS = 2_000;

export type HelloRun = { ending: 'exit' | 'timeout' | 'missing' | 'error'; code: number | null };
export type HelloRunOptions = {
  word: '--version' | 'check' | 'verify';
  /** With it the program's input stays open: its end tells the program to give up. */
  input?: string;
  limitMs: number;
  /** Lines that are too long are left out. */
  onLine: (line: string) => void;
  timers: Timers;
  log: Logger;
};

export function runHello({ command, args }: HelloCommand, options: HelloRunOptions): Promise<HelloRun> {
  const { word, input, limitMs, onLine, timers, log } = options;
  const env = Object.fromEntries(ENV_ALLOW.flatMap((name) => (process.env[name] ? [[name, process.env[name]]] : [])));

  return new Promise<HelloRun>((resolve) => {
    const child = spawn(command, [...args, word], { env, windowsHide: true });
    const ends = createEndings();
    let isLate = false;
    let rest = '';
    const take = (line: string) => line.length <= MAX_LINE && onLine(line);
    function end(ending: HelloRun['ending'], code: number | null = null) {
      ends.endAll();
      if (rest !== '') take(rest);
      rest = '';
      resolve({ ending, code });
    }

    child.on('error', (error: NodeJS.ErrnoException) => end(error.code === 'ENOENT' ? 'missing' : 'error'));
    child.on('close', (code) => end(isLate ? 'timeout' : 'exit', code));
    child.stdout.setEncoding('utf8').on('data', (part: string) => {
      const lines = (rest + part).split('\n');
      rest = lines.pop()!.slice(0, MAX_LINE + 1); // enough to know that it is too long
      lines.forEach(take);
    });
    child.stderr.setEncoding('utf8').on('data', (part: string) => log.debug('hv-hello', { text: part.slice(0, 300) }));
    child.stdin.on('error', () => {}); // its exit tells the same
    if (input === undefined) child.stdin.end();
    else child.stdin.write(input);

    function kill() {
      child.kill('SIGKILL');
      end('timeout');
    }
    ends.add(
      timers.after(limitMs, () => {
        isLate = true;
        child.stdin.end();
        if (word === '--version') kill();
        else ends.add(timers.after(KILL_DELAY_MS, kill));
      }),
    );
  }).catch(() => ({ ending: 'error', code: null })); // some failures to start are thrown
}
