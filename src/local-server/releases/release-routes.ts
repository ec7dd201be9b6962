// Serves the update feed with its releases, and tells the download page of the newest one.
import { createReadStream, existsSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { RELEASE_FILE_NAME_PATTERN } from '../../shared/online/release-manifest';
import type { Routes } from '../frame/front-door';
import { notFound } from '../frame/refusal';
import type { ReleaseView } from '../web/contract';
import { readOffer } from './release-folder';

/** `folder` is where `npm run release` puts them. */
export function serveReleases(routes: Routes, folder: string) {
  routes.get('/desktop/:file', (call) => {
    const name = call.req.param('file');
    const path = join(folder, name);
    if (!RELEASE_FILE_NAME_PATTERN.test(name) || !existsSync(path)) throw notFound();
    const { size } = statSync(path);
    // A download that broke off asks for the rest.
    const from = Number(/^bytes=(\d+)-$/.exec(call.req.header('range') ?? '')?.[1] ?? 0);
    const start = from < size ? from : 0;
    return call.body(Readable.toWeb(createReadStream(path, { start })) as ReadableStream, start > 0 ? 206 : 200, {
      'Content-Type': name.endsWith('.json') ? 'application/json' : 'application/octet-stream',
      'Content-Length': String(size - start),
      ...(start > 0 && { 'Content-Range': `bytes ${start}-${size - 1}/${size}` }),
      'Cache-Control': 'no-cache',
    });
  });

  routes.get('/web/release', (call) => {
    const newest = readOffer(folder, 'latest');
    return call.json<ReleaseView | null>(newest && { version: newest.version, file: newest.files[0]!.url });
  });
}
