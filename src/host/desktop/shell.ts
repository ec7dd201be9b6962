// Hands addresses and files to the desktop's other programs.
import { spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { dirname, isAbsolute } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Shell } from '../api';
import type { Bus } from './bus';
import { openPrivateDoor } from './private-door';

export type ShellDeps = {
  bus: Bus;
  environment: NodeJS.ProcessEnv;
  /** Answers where an address of ours leads to. Throws when a stranger answers there. */
  followAddress?: (address: string) => Promise<string>;
  onError: (error: unknown) => void;
};

const OPENER = 'xdg-open';
const FILE_MANAGER = {
  service: 'org.freedesktop.FileManager1',
  path: '/org/freedesktop/FileManager1',
  interface: 'org.freedesktop.FileManager1',
};
const EXTERNAL_SCHEMES = new Set(['http:', 'https:', 'mailto:']);
/** On simple desktops the opener stays until the opened program ends: still there means that it worked. */
const OPENER_TIMEOUT_MS = 3_000;
/** A desktop waits 25 seconds for a program that does not start. */
const PATIENT_TIMEOUT_MS = 30_000;
const PROBLEMS: Record<number, string> = {
  2: 'The file does not exist',
  3: 'No program for it was found',
  4: 'The program could not open it',
};

export function createShell({
  bus,
  environment,
  followAddress = async (address) => address,
  onError,
}: ShellDeps): Shell {
  /** The problem's text; "" when it opened. */
  function open(target: string, limitMs = OPENER_TIMEOUT_MS): Promise<string> {
    return new Promise((resolve) => {
      const child = spawn(OPENER, [target], { env: environment, stdio: 'ignore', detached: true });
      const timer = setTimeout(() => resolve(''), limitMs).unref();
      const finish = (problem: string) => {
        clearTimeout(timer);
        resolve(problem);
      };
      child.once('error', () => finish(`The program ${OPENER} is missing`));
      child.once('exit', (status) => finish(status === 0 ? '' : (PROBLEMS[status ?? 0] ?? 'It could not be opened')));
      child.unref();
    });
  }

  async function openExternal(address: string, { isPatient = false } = {}) {
    const { href, protocol } = new URL(address);
    if (!EXTERNAL_SCHEMES.has(protocol)) throw new Error(`Addresses of the kind ${protocol} are not passed on`);
    const problem = await open(await followAddress(href), isPatient ? PATIENT_TIMEOUT_MS : OPENER_TIMEOUT_MS);
    if (problem) throw new Error(problem);
  }

  return Object.freeze({
    openExternal,
    async openPrivately(address: string) {
      await followAddress(address); // or the caller would not hear that nobody is there
      await openExternal(await openPrivateDoor(address, followAddress));
    },
    async openPath(path: string) {
      if (!isAbsolute(path) || !existsSync(path)) return 'The file does not exist';
      return open(path);
    },
    showInFolder(file: string) {
      const show = { ...FILE_MANAGER, member: 'ShowItems', signature: 'ass', args: [[pathToFileURL(file).href], ''] };
      const openFolder = async () => {
        const problem = await open(dirname(file));
        if (problem) onError(new Error(problem));
      };
      if (bus.hasService(FILE_MANAGER.service)) bus.call(show).catch(openFolder);
      else void openFolder();
    },
  });
}
