// Serves the update feed with its releases, and the page from which people download the newest one.
import { createReadStream, existsSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import type { Context } from 'hono';
import * as v from 'valibot';
import { attempt } from '../../shared/base/attempt';
import { RELEASE_FILE_NAME_PATTERN } from '../../shared/online/release-manifest';
import type { Routes } from '../frame/front-door';
import { notFound } from '../frame/refusal';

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

  const showNewest = (call: Context) => {
    const newest = attempt(
      () => v.parse(Feed, JSON.parse(readFileSync(join(folder, 'latest.json'), 'utf8'))),
      () => null,
    );
    const [file] = newest?.files ?? [];
    // A name without a version stays the same after updates.
    const offer = file
      ? `<p><a href="/desktop/${file.url}" download="Halvana.AppImage">Halvana ${file.url.replace(/^\w+-|\.AppImage$/g, '')}</a> for Linux.
        Make the file executable, and open it.</p>`
      : '<p>There is no release yet.</p>';
    return call.html(`<!doctype html><meta charset="utf-8"><title>Halvana</title><h1>Halvana</h1>${offer}`);
  };
  for (const path of ['/unduh', '/desktop/']) routes.get(path, showNewest);
}
