// The crash dumps on this computer. They may hold what was on the screen, so few are kept and none is ever sent.
import { lstat, readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';

const MAX_DEPTH = 2; // the browser sorts its dumps into folders

type CrashDump = { readonly path: string; readonly changedAt: number };

/** The newest first. Null: this system has no place for them. */
export async function listMinidumps(folder: string | null): Promise<readonly CrashDump[]> {
  const dumps = folder === null ? [] : await readDumps(folder, 0);
  return dumps.sort((a, b) => b.changedAt - a.changedAt);
}

async function readDumps(folder: string, depth: number): Promise<CrashDump[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  const found = await Promise.all(
    entries.map(async (entry) => {
      const path = join(folder, entry.name);
      if (entry.isDirectory()) return depth < MAX_DEPTH ? readDumps(path, depth + 1) : [];
      if (!entry.isFile() || !/\.dmp$/i.test(entry.name)) return [];
      const facts = await lstat(path).catch(() => null); // it may be gone again
      return facts ? [{ path, changedAt: facts.mtimeMs }] : [];
    }),
  );
  return found.flat();
}

/** Answers how many it deleted. Tries all of them before it fails. */
export async function pruneMinidumps(folder: string | null, keptCount: number): Promise<number> {
  const old = (await listMinidumps(folder)).slice(keptCount);
  const results = await Promise.allSettled(
    old.flatMap(({ path }) => [path, path.replace(/\.dmp$/i, '.meta')].map((file) => rm(file, { force: true }))),
  );
  const failure = results.find((result) => result.status === 'rejected');
  if (failure) throw failure.reason;
  return old.length;
}
