// The digest of a program that is about to be run, read without holding up anything else.
import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';

/** Fails for all but a regular file that can be read. */
export async function sha256File(path: string, maxBytes: number): Promise<Buffer | 'too_large'> {
  const facts = await stat(path);
  if (!facts.isFile()) throw new Error('bukan berkas biasa');
  if (facts.size > maxBytes) return 'too_large';
  const hash = createHash('sha256');
  let readBytes = 0;
  for await (const part of createReadStream(path) as AsyncIterable<Buffer>) {
    readBytes += part.length;
    if (readBytes > maxBytes) return 'too_large'; // it has grown meanwhile
    hash.update(part);
  }
  return hash.digest();
}
