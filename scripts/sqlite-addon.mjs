// SQLite's native addon. It is fetched or compiled once for this machine and kept in the user's cache folder,
// so that a new clone or `npm ci` only copies it.
import { spawnSync } from 'node:child_process';
import { cpSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { cacheFolder, copyWhole } from './cache.mjs';
import { ensurePrograms } from './programs.mjs';

const packages = resolve(import.meta.dirname, '../node_modules');
const sqlite = join(packages, 'better-sqlite3-multiple-ciphers');
const addonIn = (folder) => join(folder, 'build/Release/better_sqlite3.node');
export const addonFile = addonIn(sqlite);
/** Says which Node the addon in `node_modules` was made for. */
const stamp = join(sqlite, 'build/made-for');
const FETCH_LIMIT_MS = 20_000;
const COMPILER = ['g++', 'make', 'python3'].map((name) => ({ programs: [name], debianPackage: name }));

export default function ensureSqliteAddon() {
  const { version } = JSON.parse(readFileSync(join(sqlite, 'package.json'), 'utf8'));
  const kind = `sqlite-${version}-node${process.versions.modules}-${process.platform}-${process.arch}`;
  if (existsSync(addonFile) && existsSync(stamp) && readFileSync(stamp, 'utf8') === kind) return;

  const cached = join(cacheFolder, `${kind}.node`);
  mkdirSync(cacheFolder, { recursive: true });
  if (!existsSync(cached)) {
    alone(`${cached}.lock`, () => {
      if (existsSync(cached)) return;
      if (!fetchPrebuilt()) compile();
      copyWhole(addonFile, cached);
    });
  }
  copyWhole(cached, addonFile);
  writeFileSync(stamp, kind);
}

function fetchPrebuilt() {
  const options = { cwd: sqlite, stdio: 'ignore', timeout: FETCH_LIMIT_MS };
  return spawnSync(process.execPath, [join(packages, 'prebuild-install/bin.js')], options).status === 0;
}

function compile() {
  if (process.platform === 'linux') ensurePrograms(COMPILER);
  console.log('Compiling SQLite for this machine. That takes about a minute, and happens only once…');
  // With the headers that came with this Node, nothing has to be downloaded.
  const nodeFolder = resolve(process.execPath, '../..');
  const headers = existsSync(join(nodeFolder, 'include/node/node.h')) ? { npm_config_nodedir: nodeFolder } : {};
  const workshop = mkdtempSync(join(cacheFolder, 'sqlite-')); // the compiler's tools take no path with a space
  cpSync(sqlite, workshop, { recursive: true });
  const { status, stderr } = spawnSync('npm', ['run', 'build-release'], {
    cwd: workshop,
    // -O1 halves the wait. Debian's tools link the system's Node into each addon: any other one that loads it has two of
    // them, and breaks down when it ends.
    env: { ...process.env, ...headers, CFLAGS: '-O1', JOBS: 'max', MAKEFLAGS: 'LIBS=' },
    encoding: 'utf8',
    maxBuffer: 2 ** 26,
    shell: process.platform === 'win32',
  });
  if (status === 0) copyWhole(addonIn(workshop), addonFile);
  rmSync(workshop, { recursive: true });
  if (status === 0) return;
  console.error(`${stderr?.slice(-2000)}\nSQLite could not be compiled. It needs g++, make and python3.`);
  process.exit(1);
}

/** Runs `work` while no other process does. The lock of a process that died is taken over. */
function alone(lock, work) {
  for (let hasSaidSo = false; ; hasSaidSo = true) {
    try {
      writeFileSync(lock, String(process.pid), { flag: 'wx' });
      break;
    } catch (error) {
      if (error.code !== 'EEXIST') throw error;
    }
    if (!hasSaidSo) console.log('Another process is compiling SQLite; waiting for it…');
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 500); // sleeps
    if (isAbandoned(lock)) rmSync(lock, { force: true });
  }
  const unlock = () => rmSync(lock, { force: true });
  process.once('exit', unlock); // a failure ends the process
  work();
  process.off('exit', unlock);
  unlock();
}

function isAbandoned(lock) {
  try {
    process.kill(Number(readFileSync(lock, 'utf8')), 0);
    return false;
  } catch (error) {
    return error.code === 'ESRCH';
  }
}
