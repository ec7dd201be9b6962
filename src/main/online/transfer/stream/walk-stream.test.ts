import { gzipSync } from 'node:zlib';
import { expect, test } from 'vitest';
import type { Manifest } from '../package/manifest';
import type { IndexFile } from '../package/stream-index';
import { sha256Hex } from '../sealing/keys';
import { walkStream } from './walk-stream';

type File = Partial<IndexFile> & { body?: Buffer };
const CONTENT = Buffer.from('signed in '.repeat(40));
const PATH = 'Session Storage/000003.log';
const zipped: File = { encoding: 'gzip', body: gzipSync(CONTENT) };

async function walk(given: File[], { chunkBytes = 1_000, tail = '' } = {}) {
  const all: File[] = [{ part: 'config', path: 'config.json' }, ...given];
  const usual = {
    service: 0,
    part: 'sessionStorage',
    path: PATH,
    size: CONTENT.length,
    sha256: sha256Hex(CONTENT),
    encoding: 'identity',
  };
  const index = Buffer.from(
    JSON.stringify({ v: 1, files: all.map(({ body: _, ...file }) => ({ ...usual, ...file })) }),
  );
  const bytes = Buffer.concat([index, ...all.map(({ body = CONTENT }) => body), Buffer.from(tail)]);
  const manifest = {
    services: [{}],
    stream: { bytes: bytes.length, sha256: sha256Hex(bytes), indexBytes: index.length },
  } as Manifest;
  async function* chunks() {
    for (let at = 0; at < bytes.length; at += chunkBytes) yield bytes.subarray(at, at + chunkBytes);
  }
  const written: Record<string, string> = {};
  async function writerFor({ path }: IndexFile) {
    let text = '';
    return {
      write: async (piece: Buffer) => void (text += piece),
      close: async () => void (written[path] = text),
      abort: async () => {},
    };
  }
  await walkStream(chunks(), { manifest, writerFor });
  return written;
}

test.each([1, 7, 100_000])('reads plain and packed files from chunks of %i bytes', async (chunkBytes) => {
  const header = Buffer.from([0x1f, 0x8b, 8, 0x1e, 0, 0, 0, 0, 0, 3, 2, 0, 9, 9, 65, 0, 66, 0, 1, 2]);
  const withNames = { ...zipped, body: Buffer.concat([header, zipped.body!.subarray(10)]) };
  const empty = { size: 0, sha256: sha256Hex(Buffer.alloc(0)), body: Buffer.alloc(0) };
  const files = [zipped, withNames, {}, empty, zipped].map((file, at) => ({ ...file, path: `${PATH}${at}` }));
  const text = CONTENT.toString();
  expect(Object.values(await walk(files, { chunkBytes }))).toEqual([text, text, text, '', text]);
});

const hostile: Array<[string, File[], string?]> = [
  ['a path that climbs', [{ part: 'indexedDB', path: 'IndexedDB/a.indexeddb.blob/../../../x' }]],
  ['an absolute path', [{ path: `/${PATH}` }]],
  ['a backslash', [{ path: 'Session Storage/..\\..\\x' }]],
  ['a device', [{ path: 'Session Storage/aux.txt' }]],
  ['a file that is no storage', [{ path: 'Service Worker/script' }]],
  ['a lock', [{ path: 'Session Storage/LOCK' }]],
  ['a service that is not there', [{ service: 1 }]],
  ['two spellings of one file', [{}, { path: 'Session Storage/000003.LOG' }]],
  ['other content than was listed', [{ sha256: '0'.repeat(64) }]],
  ['a file that ends early', [{ body: CONTENT.subarray(1) }]],
  ['bytes after the last file', [{}], 'x'],
  ['a packed file that grows', [{ ...zipped, body: gzipSync(Buffer.alloc(5_000_000)) }]],
  ['a packed file that is broken', [{ ...zipped, body: Buffer.from(zipped.body!).fill(0xff, 10, 14) }]],
  [
    'a packed file with a wrong sum',
    [{ ...zipped, body: Buffer.concat([zipped.body!.subarray(0, -8), Buffer.alloc(8)]) }],
  ],
];
test.each(hostile)('refuses %s', async (_, files, tail) => {
  await expect(walk(files, { tail })).rejects.toMatchObject({ reason: 'decrypt_failed' });
});
