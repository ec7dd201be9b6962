// Writes a problem report: a folder that the user looks through and sends to the support by hand.
import { createReadStream } from 'node:fs';
import { mkdir, readdir, writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { TELEMETRY_LIMITS } from '../../../shared/app/telemetry-contract';
import { listMinidumps } from './crash-dumps';

const MAX_A_DAY = 99;
const LOG_FILE = /^main(?:\.old)?(?:\.\d{1,3})?\.log$/i;

export type Report = {
  documentsDir: string;
  logsFolder: string;
  /** Null: the report holds no crash dumps. */
  crashDumpsDir: string | null;
  /** The day is added to it. */
  name: string;
  at: Date;
  info: object;
};
export type WrittenReport = { folder: string; logCount: number; dumpCount: number };

export async function writeReport(report: Report): Promise<WrittenReport> {
  await mkdir(report.documentsDir, { recursive: true });
  const folder = await createFolder(join(report.documentsDir, `${report.name} ${localDay(report.at)}`));
  const names = await readdir(report.logsFolder).catch(() => []);
  const logs = names.filter((name) => LOG_FILE.test(name)).map((name) => join(report.logsFolder, name));
  const logCount = await copyInto(folder, logs);
  await writeFile(join(folder, 'info.json'), `${JSON.stringify(report.info, null, 2)}\n`, { mode: 0o600 });

  const dumps = (await listMinidumps(report.crashDumpsDir)).slice(0, TELEMETRY_LIMITS.minidumpsKept);
  if (dumps.length === 0) return { folder, logCount, dumpCount: 0 };
  const crashFolder = join(folder, 'crash');
  await mkdir(crashFolder, { mode: 0o700 });
  const paths = dumps.map(({ path }) => path);
  return { folder, logCount, dumpCount: await copyInto(crashFolder, paths) };
}

async function createFolder(path: string): Promise<string> {
  for (let count = 1; count <= MAX_A_DAY; count++) {
    const candidate = count === 1 ? path : `${path} (${count})`;
    try {
      await mkdir(candidate, { mode: 0o700 });
      return candidate;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    }
  }
  throw new Error('too many reports today');
}

/** A file that cannot be copied must not cost the others. Answers how many arrived. */
async function copyInto(folder: string, paths: readonly string[]): Promise<number> {
  let count = 0;
  for (const path of paths) {
    // `copyFile` would also set the file's mode, which Windows drives refuse.
    const isCopied = await writeFile(join(folder, basename(path)), createReadStream(path), { mode: 0o600 }).then(
      () => true,
      () => false,
    );
    if (isCopied) count++;
  }
  return count;
}

const localDay = (at: Date) =>
  [at.getFullYear(), at.getMonth() + 1, at.getDate()].map((part) => String(part).padStart(2, '0')).join('-');
