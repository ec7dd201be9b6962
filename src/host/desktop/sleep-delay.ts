// Has the computer wait a moment before it sleeps, so that what is done then is done: else others take a sleeping
// computer for one that still listens. The session manager hands out the delay as an open file, which Node cannot
// receive; its own small program can, and keeps it for as long as the command lives that it runs.
import { type ChildProcess, spawn } from 'node:child_process';
import type { Socket } from 'node:net';
import type { ReportError } from '../events';

export type SleepDelayDeps = {
  appName: string;
  environment: NodeJS.ProcessEnv;
  hasProgram: (name: string) => boolean;
  report: ReportError;
};
export type SleepDelay = ReturnType<typeof createSleepDelay>;

const PROGRAMS = ['systemd-inhibit', 'elogind-inhibit'];

export function createSleepDelay({ appName, environment, hasProgram, report }: SleepDelayDeps) {
  let holder: ChildProcess | null = null;

  function letGo() {
    holder?.stdin?.end();
    holder = null;
  }

  return Object.freeze({
    /** From now on the computer waits before its next sleep, until `letGo`, or the end of this process. */
    hold() {
      letGo();
      const program = PROGRAMS.find(hasProgram);
      if (!program) return;
      const facts = ['--what=sleep', '--mode=delay', `--who=${appName}`, '--why=Closing connections'];
      // `cat` ends with its input, so also when this process is killed.
      const child = spawn(program, [...facts, 'cat'], { env: environment, stdio: ['pipe', 'ignore', 'ignore'] });
      child.on('error', report);
      child.stdin.on('error', () => {}); // it has ended by itself: the system grants no delay
      child.unref();
      (child.stdin as Socket).unref();
      holder = child;
    },
    letGo,
  });
}
