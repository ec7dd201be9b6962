// The programs that Debian's packages bring: which are missing, and how a person gets them.
import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { delimiter, isAbsolute, join } from 'node:path';

const isOnPath = (program) =>
  (process.env.PATH ?? '').split(delimiter).some((folder) => folder && existsSync(join(folder, program)));

/** A program may also be named by its whole path. */
export const listMissing = (wanted) =>
  wanted
    .filter(({ programs }) => !programs.some((name) => (isAbsolute(name) ? existsSync(name) : isOnPath(name))))
    .map(({ debianPackage }) => debianPackage);

export const canInstall = () => isOnPath('apt-get') && process.getuid?.() === 0;

/** Answers the status with which apt-get ended. */
export function install(packages) {
  console.log(`Installing ${packages.join(', ')}. That can take some minutes…`);
  const environment = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  const run = (...words) => spawnSync('apt-get', words, { env: environment, stdio: ['ignore', 'ignore', 'inherit'] });
  run('update', '-q');
  return run('install', '-y', '-q', '--no-install-recommends', ...packages).status;
}

/** Installs missing Debian packages as root; otherwise says which command does it, and ends. */
export function ensurePrograms(wanted) {
  const missing = listMissing(wanted);
  if (missing.length === 0) return;
  if (!canInstall()) {
    console.error(`Missing: ${missing.join(', ')}. Install with:\n  sudo apt-get install ${missing.join(' ')}`);
    process.exit(1);
  }
  const status = install(missing);
  if (status !== 0) process.exit(status ?? 1);
}
