// Brings a release's file to the disk. It takes no byte more than the signed size.
import { mkdirSync, readdirSync, rmSync, statSync } from 'node:fs';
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

/** Goes on where a lost connection, or the application's end, has left it. */
export async function downloadRelease(
  { fetch, folder, timers }: DownloadDeps,
  address: string,
  entry: ReleaseFile,
  onProgress: (percent: number) => void,
): Promise<string> {
  const { sha512, size } = entry;
  const name = Buffer.from(sha512, 'base64').toString('base64url'); // it may be made anew under its old name
  const path = join(folder, name);
  // From a run that ended with the computer, and so without installing it.
  if (await verifyDownloadedFile(path, entry)) return path;
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  for (const old of readdirSync(folder)) if (old !== name) rmSync(join(folder, old), { recursive: true, force: true });
  const known = statSync(path, { throwIfNoEntry: false })?.size ?? 0;
  let received = known < size ? known : 0;
  requireSpace(folder, size - received);

  const abort = new AbortController();
  const stalled = () => abort.abort(new Error('timeout: unduhan pembaruan berhenti mengalir'));
  let endLimit = timers.after(STALL_LIMIT_MS, stalled);
  const file = await open(path, 'a', 0o600);
  let isOfUse = received > 0; // to the next try
  try {
    const options = { credentials: 'omit', cache: 'no-store', redirect: 'error', signal: abort.signal } as const;
    const rest = received > 0 && { headers: { Range: `bytes=${received}-` } };
    const response = await fetch(address, { ...options, ...rest });
    if (response.status === 200) {
      await file.truncate(); // not every server can begin in the middle
      received = 0;
    } else if (response.status !== 206) throw serverError('DOWNLOAD', response.status);
    for await (const part of response.body) {
      endLimit();
      endLimit = timers.after(STALL_LIMIT_MS, stalled);
      received += part.length;
      isOfUse = false;
      if (received > size) throw Object.assign(new Error('checksum mismatch'), { code: 'ERR_CHECKSUM_MISMATCH' });
      await file.writeFile(part);
      isOfUse = true;
      onProgress((received / size) * 100);
    }
    isOfUse = received === size;
    if (!isOfUse) throw Object.assign(new Error('unduhan terputus'), { code: 'ECONNRESET' });
    await file.sync();
    return path;
  } catch (error) {
    if (!isOfUse) rmSync(path, { force: true });
    throw abort.signal.aborted ? abort.signal.reason : error;
  } finally {
    endLimit();
    abort.abort();
    await file.close();
  }
}
