// How the tunnel program is run: with an environment of its own, and only when it belongs to this application.
import { type ChildProcessWithoutNullStreams, spawn } from 'node:child_process';
import { accessSync, constants } from 'node:fs';
import { join } from 'node:path';
import type { App } from '../../../../host/api';
import { isRecord } from '../../../../shared/base/identifiers';
import type { Logger } from '../../../base/logging/log';
import { withTimeLimit } from '../../../base/timing/time-limit';
import { systemTimers, type Timers } from '../../../base/timing/timers';
import { SidecarStartError } from '../errors/network-error';

/**
 * How to start the program, apart from the words of a single run. The words given to
 * `runTunnelCommand` follow `args`, so `command` may be a wrapper that has the tunnel program
 * among its `args`, as the test with `unshare` does.
 */
export type TunnelCommand = {
  readonly command: string;
  /** They come before our own. */
  readonly args: readonly string[];
  /**
   * Laid over the allowed variables last, so it wins where a name is in both. It is also the one
   * way for a name outside `ENV_ALLOW` to reach the program.
   */
  readonly env?: Readonly<Record<string, string>>;
  /** Without it any version is taken. */
  readonly expectVersion?: string;
};

/**
 * Past this limit the version counts as unknown, not as wrong, and the start goes on.
 */
const VERSION_TIMEOUT_MS = 10_000;
/**
 * Checked before a part is added, so the text can pass it by one part: at 4,000 characters the
 * next part is still taken whole, and later ones are dropped. Dropped parts are still read, so the
 * program does not block on a full pipe.
 */
const VERSION_MAX_OUTPUT = 4_096;
/**
 * The rest of this process's environment stays behind. Some names stand here in two spellings
 * because the copy is a plain object, where case matters.
 */
const ENV_ALLOW = 'PATH Path SystemRoot SYSTEMROOT windir WINDIR TEMP TMP TMPDIR HOME USERPROFILE LANG'.split(' ');

/**
 * Kept for the life of this process. Only a match is added, so after a timeout or a mismatch the
 * next call asks the program again.
 */
const confirmedVersions = new Set<string>();

/** Null: the program is not there. `substitute` is another program's path, for tests. */
export function resolveTunnelCommand(
  app: Pick<App, 'platform' | 'arch' | 'version' | 'appFolder' | 'resourcesFolder'>,
  substitute: string | null = null,
): TunnelCommand | null {
  const { platform, arch, version, appFolder, resourcesFolder } = app;
  // With a resources folder the program lies directly in its `bin`. Otherwise there is a folder
  // for each system: platform `linux` and arch `x64` give `resources/bin/linux-x64`.
  const folder = resourcesFolder
    ? join(resourcesFolder, 'bin')
    : join(appFolder, 'resources/bin', `${platform}-${arch}`);
  // A substitute is a whole path, used as it is, without the folder or the `.exe` ending.
  const command = substitute ?? join(folder, platform === 'win32' ? 'hv-tunnel.exe' : 'hv-tunnel');
  try {
    // Throws both for a file that is absent and for one that may not be executed, so both give
    // null. On Windows the execute flag has no effect, and this tells only whether the file
    // exists.
    accessSync(command, constants.X_OK);
    // An empty version becomes undefined, which makes `ensureVersion` return at once.
    return { command, args: [], expectVersion: version || undefined };
  } catch {
    return null;
  }
}

function childEnv({ env }: TunnelCommand) {
  // Unset names are left out, since an undefined value should not stand in the child's
  // environment.
  const allowed = ENV_ALLOW.filter((name) => process.env[name] !== undefined);
  return { ...Object.fromEntries(allowed.map((name) => [name, process.env[name]])), ...env };
}

/** Answers once the process exists; throws a `SidecarStartError`. */
export async function runTunnelCommand(cmd: TunnelCommand, words: string[]): Promise<ChildProcessWithoutNullStreams> {
  try {
    const child = spawn(cmd.command, [...cmd.args, ...words], { env: childEnv(cmd), windowsHide: true });
    // `spawn` tells of an absent program by an `error` event, not by throwing, so the outcome has
    // to be awaited. The `error` listener stays on after the start: a later `error` event without
    // a listener would be thrown and could end this process, while a second `reject` does nothing.
    await new Promise((resolve, reject) => child.once('spawn', resolve).on('error', reject));
    child.stdin.on('error', () => {}); // its exit tells the same
    return child;
  } catch (error) {
    // ENOENT means that there is no such program. Other failures, such as a denied permission,
    // become `spawn`, and `sidecarFailure` turns the two kinds into different texts.
    const isMissing = isRecord(error) && error['code'] === 'ENOENT';
    throw new SidecarStartError(isMissing ? 'missing' : 'spawn', 'sidecar tidak bisa dijalankan');
  }
}

/** A program that is only slow to answer gets the benefit of the doubt. */
export async function ensureVersion(cmd: TunnelCommand, log: Logger, timers: Timers = systemTimers): Promise<void> {
  const { command, expectVersion: expected } = cmd;
  // The path is part of the key, so another program with the same expected version is checked on
  // its own. The null character cannot occur in a path, so the two parts cannot run together.
  const key = `${command}\0${expected}`;
  if (expected === undefined || confirmedVersions.has(key)) return;

  const child = await runTunnelCommand(cmd, ['--version']);
  child.stdin.end();
  // Nobody reads these messages, but the pipe must be drained, or a program that writes a lot here
  // would hang until the time limit.
  child.stderr.resume();
  let output = '';
  child.stdout.setEncoding('utf8').on('data', (part) => {
    if (output.length < VERSION_MAX_OUTPUT) output += part;
  });
  // `close` comes after the output streams have ended, while `exit` may come before the last of
  // stdout. The status is null when a signal ended the program, and that fails the check below.
  const closed = new Promise<number | null | 'late'>((resolve) => child.once('close', resolve));
  const status = await withTimeLimit(timers, VERSION_TIMEOUT_MS, closed, () => 'late' as const);
  // The program is killed so that it does not linger. Returning without an error lets the caller
  // go on, and since nothing is remembered, the next start checks again.
  if (status === 'late') {
    child.kill('SIGKILL');
    return log.warn('versi sidecar tidak bisa dipastikan (timeout); start tetap dicoba');
  }
  // Only the first line counts, and `trim` drops a carriage return before the line break. Without
  // output `split` still gives one empty string, so the `!` holds and the check below fails.
  const line = output.split('\n', 1)[0]!.trim();
  // Both must fit: exit status 0, and a line that is exactly the name, one space and the expected
  // version. Extra words after the version make it a mismatch.
  if (status === 0 && line === `hv-tunnel ${expected}`) return void confirmedVersions.add(key);
  log.error('versi sidecar tidak cocok dengan aplikasi (instalasi belum lengkap)', {
    expected,
    got: line.slice(0, 64),
  });
  throw new SidecarStartError('version', 'versi sidecar tidak cocok');
}
