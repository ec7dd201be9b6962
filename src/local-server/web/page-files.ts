// The built pages. All addresses of the portal get the same document, which looks at its address itself.
import { readFile } from 'node:fs/promises';
import { extname, join } from 'node:path';
import { getMimeType } from 'hono/utils/mime';
import { PORTAL_PATHS } from '../../shared/online/account-contract';
import type { FrontDoor } from '../frame/front-door';
import { notFound } from '../frame/refusal';

const PAGE_PATHS = [
  ...Object.values(PORTAL_PATHS),
  '/login',
  '/device',
  '/devices/:id',
  '/devices/:id/live',
  '/live-view',
  '/tim',
  '/tim/undangan',
  '/auth/handoff',
  '/unduh',
  '/desktop/',
  '/account/security',
];
// No other page may frame these, and lure a click onto Allow.
const CONTENT_POLICY =
  "default-src 'self'; style-src 'self' 'unsafe-inline'; object-src 'none'; base-uri 'none'; form-action 'none'; " +
  "frame-ancestors 'none'";

export function servePages({ routes, portal, isAtPortal }: FrontDoor, folder: string) {
  const read = (file: string) => readFile(join(folder, file)).catch(() => Promise.reject(notFound()));

  routes.on('GET', PAGE_PATHS, async (call) => {
    const { pathname, search } = new URL(call.req.url);
    if (!isAtPortal(call.req.header('Host'))) return call.redirect(portal + pathname + search);
    return call.html(String(await read('index.html')), 200, {
      'Content-Security-Policy': CONTENT_POLICY,
      'Cross-Origin-Opener-Policy': 'same-origin',
    });
  });

  routes.get('/assets/:file{[\\w-]+\\.\\w+}', async (call) => {
    const file = call.req.param('file');
    return call.body(new Uint8Array(await read(`assets/${file}`)), 200, {
      'Content-Type': getMimeType(extname(file)) ?? 'application/octet-stream',
      'Cache-Control': 'max-age=31536000, immutable', // the name follows from the content
    });
  });
}
