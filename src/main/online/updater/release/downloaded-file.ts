// Whether a downloaded file is the one that the manifest describes.
import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { RELEASE_SHA512_PATTERN } from '../../../../shared/online/release-manifest';

export type ReleaseFile = { readonly name: string; readonly sha512: string; readonly size: number };

const PART_BYTES = 1_048_576;

/** Never fails. */
export async function verifyDownloadedFile(path: string, { sha512, size }: ReleaseFile): Promise<boolean> {
  if (!path || !RELEASE_SHA512_PATTERN.test(sha512) || !Number.isInteger(size) || size < 1) return false;
  try {
    const facts = await stat(path);
    if (!facts.isFile() || facts.size !== size) return false;
    const hash = createHash('sha512');
    let readBytes = 0;
    for await (const part of createReadStream(path, { highWaterMark: PART_BYTES }) as AsyncIterable<Buffer>) {
      readBytes += part.length;
      hash.update(part);
    }
    return readBytes === size && hash.digest('base64') === sha512;
  } catch {
    return false;
  }
}
