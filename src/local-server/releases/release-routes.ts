// Serves the update feed with its releases, and tells the download page of the newest one.
import { createReadStream, existsSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import * as v from 'valibot';
import { attempt } from '../../shared/base/attempt';
import { RELEASE_FILE_NAME_PATTERN } from '../../shared/online/release-manifest';
import type { Routes } from '../frame/front-door';
import { notFound } from '../frame/refusal';
import type { ReleaseView } from '../web/contract';

const Feed = v.object({
  version: v.string(),
  files: v.pipe(v.array(v.object({ url: v.pipe(v.string(), v.regex(RELEASE_FILE_NAME_PATTERN)) })), v.minLength(1)),
});

/** `folder` is where `npm run release` puts them. */
export function serveReleases(routes: Routes, folder: string) {
  routes.get('/desktop/:file', (call) => {
    const name = call.req.param('file');
    const path = join(folder, name);
    if (!RELEASE_FILE_NAME_PATTERN.test(name) || !existsSync(path)) throw notFound();
    return call.body(Readable.toWeb(createReadStream(path)) as ReadableStream, 200, {
      'Content-Type': name.endsWith('.json') ? 'application/json' : 'application/octet-stream',
      'Content-Length': String(statSync(path).size),
      'Cache-Control': 'no-cache',
    });
  });

  routes.get('/web/release', (call) => {
    const newest = attempt(
      () => v.parse(Feed, JSON.parse(readFileSync(join(folder, 'latest.json'), 'utf8'))),
      () => null,
    );
    return call.json<ReleaseView | null>(newest && { version: newest.version, file: newest.files[0]!.url });
  });
}
