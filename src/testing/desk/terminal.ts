// A person's terminal on a machine without a screen, with a home folder of its own: for the npm commands themselves.
import { type ChildProcess, spawn } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { beginSignIn } from '../fixtures/scripted-desktop';
import { until } from './private-desktop';

const root = resolve(import.meta.dirname, '../../..');
const SAY_LIMIT_MS = 90_000;
export const SERVER_ADDRESS = /local server is at (\S+),/;

/** Where the server has its pages: the usual address leads there. */
export const portalOf = async (origin: string) => new URL((await fetch(`${origin}/login`)).url).origin;

export type Terminal = ReturnType<typeof openTerminal>;

export function openTerminal() {
  const settingsFolder = mkdtempSync(join(tmpdir(), 'halvana-terminal-'));
  const [userData, serverFolder] = [join(settingsFolder, 'Halvana'), join(settingsFolder, 'Halvana Server')];
  const { scripts } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8'));
  const running = new Map<ChildProcess, Promise<unknown>>();

  /** As `npm run NAME`, but without npm between us and the script's signals. */
  function run(name: string, environment: NodeJS.ProcessEnv = {}) {
    const headless = { DISPLAY: undefined, WAYLAND_DISPLAY: undefined };
    const child = spawn(process.execPath, scripts[name].split(' ').slice(1), {
      cwd: root,
      env: {
        ...process.env,
        ...headless,
        XDG_CONFIG_HOME: settingsFolder,
        XDG_DATA_HOME: join(settingsFolder, 'share'), // with the application menu
        HV_USER_DATA: undefined,
        HV_SERVER_PORT: '0',
        ...environment,
      },
    });
    let output = '';
    for (const stream of [child.stdout, child.stderr]) stream.on('data', (part) => (output += part));
    // `close` waits for the server too, which writes to the same terminal.
    const ended = new Promise<number | null>((done) => child.once('close', done)).finally(() => running.delete(child));
    running.set(child, ended);
    return {
      child,
      ended,
      output: () => output,
      /** Waits until it is said, and answers the pattern's first group. */
      said: async (pattern: RegExp) =>
        (await until(() => pattern.exec(output), `${pattern}`, SAY_LIMIT_MS).catch(() => null))?.at(-1) ??
        Promise.reject(new Error(`Never said ${pattern}:\n${output}`)),
    };
  }

  /** Runs a command that brings the server, signs in as its own installation, and makes an assistant's token. */
  async function runAsOwner(name: 'start' | 'server', environment?: NodeJS.ProcessEnv) {
    const installId = randomUUID();
    mkdirSync(join(userData, 'account'), { recursive: true });
    writeFileSync(join(userData, 'account/install.json'), JSON.stringify({ v: 1, installId }));
    const command = run(name, environment);
    const origin = await command.said(SERVER_ADDRESS);
    const { json: login } = await (await beginSignIn(origin, installId)).poll();
    return { ...command, origin, login, token: await run('token').said(/Bearer (\S+)\n/) };
  }

  return {
    userData,
    serverFolder,
    serverProcessId: (): number => JSON.parse(readFileSync(join(serverFolder, 'running.json'), 'utf8')).processId,
    run,
    runAsOwner,
    async close() {
      for (const child of running.keys()) child.kill();
      await Promise.all(running.values());
      await rm(settingsFolder, { recursive: true, force: true, maxRetries: 10 });
    },
  };
}
