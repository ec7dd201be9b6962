// The running browser: started with a pipe for its commands, and ended with us on every way out.

import { type ChildProcess, spawn } from 'node:child_process';
import { readFileSync, readlinkSync, rmSync } from 'node:fs';
import { hostname } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import type { Readable, Writable } from 'node:stream';
import { attempt } from '../../attempt';
import type { ReportError } from '../../events';
import { Protocol } from '../protocol/protocol';

export type BrowserProcess = {
  readonly processId: number;
  readonly protocol: Protocol;
  /** What the browser writes about itself. Somebody must listen, else it stands still one day. */
  onLogLine(listener: (line: string) => void): void;
  /** Settles when the process has ended, however that came. */
  readonly ended: Promise<{ exitCode: number | null; signal: string | null }>;
  /** Closes it so that cookies and storage reach the disk; after `limitMs` it is ended by force. */
  close(limitMs: number): Promise<void>;
  kill(): void;
};

export type BrowserStart = { file: string; switches: readonly string[]; environment: NodeJS.ProcessEnv };

export function startBrowser({ file, switches, environment }: BrowserStart, report: ReportError): BrowserProcess {
  const child: ChildProcess = spawn(file, switches, {
    env: environment,
    // Its own process group: a Ctrl+C in the terminal is for the core, which then closes the browser in order.
    detached: process.platform !== 'win32',
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
  });
  const log = child.stderr as Readable;
  if (environment['HV_BROWSER_LOG']) log.pipe(process.stderr, { end: false });
  const ended = new Promise<{ exitCode: number | null; signal: string | null }>((resolve) => {
    child.on('exit', (exitCode, signal) => resolve({ exitCode, signal }));
    child.on('error', (error) => {
      report(error);
      resolve({ exitCode: null, signal: null });
    });
  });
  const out = child.stdio[3] as Writable;
  const back = child.stdio[4] as Readable;
  const protocol = new Protocol({ out, back, report });

  const kill = () => attempt(() => child.kill('SIGKILL'), report);
  return {
    processId: child.pid ?? 0,
    protocol,
    onLogLine: (listener) => void createInterface({ input: log }).on('line', listener),
    ended,
    async close(limitMs) {
      protocol.root.send('Browser.close');
      let timer: NodeJS.Timeout | undefined;
      const tooLong = new Promise<'late'>((resolve) => {
        timer = setTimeout(() => resolve('late'), limitMs);
      });
      if ((await Promise.race([ended, tooLong])) === 'late') kill();
      clearTimeout(timer);
    },
    kill,
  };
}

/**
 * A browser whose core was killed ends by itself, but it may still be at it when the next one starts, which would then
 * hand its work over to the old one and leave. Waits for it, and ends it when it hangs: what it has not written yet is
 * lost then.
 *
 * Call it as the only one who has the profile: the browser refuses one whose lock names another computer, even if that
 * is just this one's former name.
 */
export async function waitForOldBrowser(profileFolder: string, limitMs = 15_000): Promise<void> {
  const lock = join(profileFolder, 'SingletonLock');
  const startedAt = performance.now();
  for (;;) {
    const owner = readLockOwner(lock);
    if (!owner) return;
    if (!isBrowserOf(owner.processId, profileFolder)) {
      if (owner.computer !== hostname()) rmSync(lock, { force: true });
      return;
    }
    if (performance.now() - startedAt > limitMs) process.kill(owner.processId, 'SIGKILL');
    await new Promise((resolve) => setTimeout(resolve, 25));
  }
}

function readLockOwner(lock: string) {
  try {
    const [, computer, processId] = readlinkSync(lock).match(/^(.*)-(\d+)$/) ?? [];
    return { computer, processId: Number(processId) };
  } catch {
    return null; // no lock, or a system that keeps it elsewhere
  }
}

/** The number may belong to another program by now. */
function isBrowserOf(processId: number, profileFolder: string): boolean {
  try {
    return hasProfile(readFileSync(`/proc/${processId}/cmdline`, 'utf8'), profileFolder);
  } catch {
    return false; // it has ended, or this system does not tell
  }
}

/** The words of a command line end with a zero byte; Chromium rewrites its own with spaces between them. */
export const hasProfile = (commandLine: string, profileFolder: string): boolean =>
  `${commandLine.replaceAll('\0', ' ')} `.includes(` --user-data-dir=${profileFolder} `);
