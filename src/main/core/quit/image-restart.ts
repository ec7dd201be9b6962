// Starts a Linux image again after this process has ended. Until then nothing that runs may come out of the image, or
// it stays mounted; so a shell of the system waits at a pipe that ends exactly when we do.
import { spawn } from 'node:child_process';
import { accessSync, constants } from 'node:fs';
import { join } from 'node:path';
import type { Logger } from '../../base/logging/log';

type Environment = Readonly<Record<string, string | undefined>>;

const APPIMAGE_VARS = ['APPDIR', 'APPIMAGE', 'ARGV0', 'OWD'];
const PATH_LISTS = ['PATH', 'LD_LIBRARY_PATH', 'XDG_DATA_DIRS', 'GSETTINGS_SCHEMA_DIR'];

/** The environment as it was before the image added its own folders. */
export function relaunchEnv(environment: Environment): Environment {
  const clean = Object.fromEntries(Object.entries(environment).filter(([name]) => !APPIMAGE_VARS.includes(name)));
  const mount = environment['APPDIR'];
  if (!mount) return clean;
  for (const name of PATH_LISTS) {
    const places = clean[name]
      ?.split(':')
      .filter((place) => place && place !== mount && !place.startsWith(`${mount}/`));
    if (places?.length) clean[name] = places.join(':');
    else delete clean[name];
  }
  return clean;
}

const isProgram = (path: string) => {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
};

export function findBash(environment: Environment, exists = isProgram): string | null {
  const folders = (environment['PATH'] ?? '').split(':').filter((folder) => folder.startsWith('/'));
  return ['/usr/bin', '/bin', ...folders].map((folder) => join(folder, 'bash')).find(exists) ?? null;
}

// Open files would keep the image mounted too.
const WAIT_AND_START = `
for file in /proc/$$/fd/*; do number=\${file##*/}; if [ "$number" -gt 2 ]; then eval "exec $number>&-"; fi; done
while read -r _; do :; done
exec "$@"`;

/** False when nothing will start. */
export function relaunchAfterExit(command: readonly string[], environment: Environment, log: Logger): boolean {
  const clean = relaunchEnv(environment);
  const bash = findBash(clean);
  if (!bash) {
    log.warn('bash tidak ditemukan; penunggu relaunch tidak dibuat');
    return false;
  }
  try {
    const waiter = spawn(bash, ['-c', WAIT_AND_START, 'hv-relaunch', ...command], {
      detached: true,
      stdio: ['pipe', 'ignore', 'ignore'],
      env: clean,
    });
    waiter.on('error', (err) => log.warn('penunggu relaunch gagal', { err }));
    waiter.stdin.on('error', () => {}); // told by the event above
    waiter.unref();
    (waiter.stdin as unknown as { unref(): void }).unref();
    return true;
  } catch (err) {
    log.warn('penunggu relaunch tidak bisa dibuat', { err });
    return false;
  }
}
