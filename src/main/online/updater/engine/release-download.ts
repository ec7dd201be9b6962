// Brings a release's file to the disk. It takes no byte more than the signed size.
import { mkdirSync, readdirSync, rmSync } from 'node:fs';
import { open } from 'node:fs/promises';
import { join } from 'node:path';
import type { Session } from '../../../../host/api';
import { requireSpace } from '../../../base/storage/free-space';
import type { Timers } from '../../../base/timing/timers';
import { type ReleaseFile, verifyDownloadedFile } from '../release/downloaded-file';
import { serverError } from './update-feed';

export type Fetch = Session['fetch'];
export type DownloadDeps = { fetch: Fetch; folder: string; timers: Timers };

const STALL_LIMIT_MS = 60_000;

export async function downloadRelease(
  { fetch, folder, timers }: DownloadDeps,
  address: string,
  entry: ReleaseFile,
  onProgress: (percent: number) => void,
): Promise<string> {
  const { name, size } = entry;
  const path = join(folder, name);
  // From a run that ended with the computer, and so without installing it.
  if (await verifyDownloadedFile(path, entry)) return path;
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  // Only the newest release is wanted, and no part of a broken download.
  for (const old of readdirSync(folder)) rmSync(join(folder, old), { recursive: true, force: true });
  requireSpace(folder, size);

  const abort = new AbortController();
  const stalled = () => abort.abort(new Error('timeout: unduhan pembaruan berhenti mengalir'));
  let endLimit = timers.after(STALL_LIMIT_MS, stalled);
  const file = await open(path, 'wx', 0o600);
  let received = 0;
  try {
    const options = { credentials: 'omit', cache: 'no-store', redirect: 'error', signal: abort.signal } as const;
    const response = await fetch(address, options);
    if (response.status !== 200) throw serverError('DOWNLOAD', response.status);
    for await (const part of response.body) {
      endLimit();
      endLimit = timers.after(STALL_LIMIT_MS, stalled);
      received += part.length;
      if (received > size) throw Object.assign(new Error('checksum mismatch'), { code: 'ERR_CHECKSUM_MISMATCH' });
      await file.writeFile(part);
      onProgress((received / size) * 100);
    }
    if (received < size) throw Object.assign(new Error('unduhan terputus'), { code: 'ECONNRESET' });
    await file.sync();
    return path;
  } catch (error) {
    rmSync(path, { force: true });
    throw abort.signal.aborted ? abort.signal.reason : error;
  } finally {
    endLimit();
    abort.abort();
    await file.close();
  }
}
