import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { FetchOptions, FetchResponse, Session } from '../../../../host/api';
import type { ServiceInstance } from '../../../../shared/services/service';
import { createManualTimers } from '../../../../testing/fixtures/manual-timers';
import { testService } from '../../../../testing/fixtures/test-views';
import { createMemoryHost } from '../../../../testing/memory-host/memory-host';
import { createMemoryImage } from '../../../../testing/memory-host/memory-images';
import { nullLogger } from '../../../base/logging/logger';
import type { PageHookContext } from '../../views/hooks/feature-hook';
import { createSiteIcons } from './site-icons';

const site = 'https://acme.example';
const PNG = '89504e470d0a1a0a';
const JPEG = 'ffd8ff';
/** The bytes after the signature stand for the picture's side. */
const picture = (signature: string, side: number, length = 10) =>
  Buffer.concat([Buffer.from(signature, 'hex'), Buffer.of(side), Buffer.alloc(length)]);
const dataUrl = (type: string, bytes: Buffer) => `data:image/${type};base64,${bytes.toString('base64')}`;
const converted = (side: number) => dataUrl('png', Buffer.of(side));

type Answer = Buffer | { status?: number; length?: number; body?: AsyncIterable<Uint8Array> };

async function setup(files: Record<string, Answer> = {}, stored: Partial<ServiceInstance> = {}) {
  const host = createMemoryHost({ loadDocument: () => ({}) });
  const timers = createManualTimers();
  let service = testService('a', { type: 'custom', url: `${site}/`, ...stored });
  const asked: string[] = [];

  async function fetch(address: string, { signal }: FetchOptions = {}): Promise<FetchResponse> {
    const path = address.slice(site.length);
    asked.push(path);
    const file = files[path] ?? { status: 404 };
    const { status = 200, length, body } = Buffer.isBuffer(file) ? { body: [file] } : file;
    const aborted = new Promise<never>((_, reject) => signal?.addEventListener('abort', () => reject(new Error())));
    aborted.catch(() => {});
    async function* read() {
      if (!body) return void (await aborted);
      yield* body;
    }
    const response: Partial<FetchResponse> = {
      status,
      header: () => (length === undefined ? null : String(length)),
      body: read(),
    };
    return response as FetchResponse;
  }

  const change = (patch: Partial<ServiceInstance>) => {
    const previous = service;
    service = { ...service, ...patch };
    viewHook.onInstanceChanged?.(previous, service, undefined);
    return service;
  };
  const { viewHook } = createSiteIcons({
    registry: { get: () => service, update: (_id, patch) => change(patch as Partial<ServiceInstance>) },
    isOnServiceHost: (_id, address) => address.startsWith(site),
    rasterizer: {
      async fitImage(source, most) {
        const bytes = Buffer.from(source.slice(source.indexOf(',') + 1), 'base64');
        const side = Math.min(most, bytes[source.startsWith('data:image/jpeg') ? 3 : 8] ?? 0);
        const bitmap = { width: side, height: side, scale: 1, pixels: Buffer.alloc(0), alpha: 'straight' } as const;
        return side > 0 ? createMemoryImage([bitmap], Buffer.of(side)) : null;
      },
    },
    timers,
    log: nullLogger,
  });
  const session = Object.assign(host.session('persist:svc-a'), { fetch }) as Session;
  const { page } = host.createView({ partition: session.partition });
  viewHook.onView?.({ instance: service, page } as PageHookContext);
  await page.load(`${site}/`);
  const name = (...paths: string[]) =>
    host.drive.page(page).setIcons(paths.map((path) => (path.startsWith('data:') ? path : site + path)));
  return {
    timers,
    asked,
    change,
    icon: () => service.iconDataUrl,
    stored: () => service,
    name,
    async show(...paths: string[]) {
      if (paths.length > 0) name(...paths);
      await timers.advanceAsync(1_500);
    },
  };
}

const svg = (inside: string) => Buffer.from(`<?xml version="1.0"?><!-- x --><svg width="1">${inside}</svg>`);
const large = picture(PNG, 180);
const small = picture(PNG, 32);
const cases: Array<[string, Record<string, Answer>, string[], string | null]> = [
  ['a drawing before all others', { '/a.svg': svg(''), '/b.png': large }, ['/a.svg'], dataUrl('svg+xml', svg(''))],
  [
    'no drawing with a script',
    { '/a.svg': svg('<script/>'), '/b.png': large },
    ['/a.svg', '/b.png'],
    dataUrl('png', large),
  ],
  ['no drawing that does things', { '/a.svg': svg('<g onload="x()"/>') }, ['/a.svg', '/favicon.ico'], null],
  [
    'a larger one that comes later',
    { '/b-64.png': small, '/c.png': large },
    ['/b-64.png', '/c.png'],
    dataUrl('png', large),
  ],
  ['the usual file of a site that names none', { '/favicon.ico': small }, ['/favicon.ico'], dataUrl('png', small)],
  [
    'no usual file when a named one is there',
    { '/b.png': small, '/favicon.ico': large },
    ['/b.png'],
    dataUrl('png', small),
  ],
  ['a photo as a small picture', { '/b.jpg': picture(JPEG, 16) }, ['/b.jpg'], converted(16)],
  ['a heavy picture as a small one', { '/b.png': picture(PNG, 200, 200_000) }, ['/b.png'], converted(64)],
  ['nothing empty', { '/b.png': picture(PNG, 0) }, ['/b.png', '/favicon.ico'], null],
  ['nothing that says it is too large', { '/b.png': { length: 600_000 } }, ['/b.png', '/favicon.ico'], null],
  ['nothing that is too large', { '/b.png': picture(PNG, 64, 600_000) }, ['/b.png', '/favicon.ico'], null],
];
for (const [name, files, asked, icon] of cases) {
  test(`takes ${name}`, async () => {
    const desk = await setup(files);
    await desk.show(...Object.keys(files).filter((path) => path !== '/favicon.ico'));
    assert.deepEqual(desk.asked, asked);
    assert.equal(desk.icon(), icon);
  });
}

test('a picture that the page has drawn gives way to a file as soon as there is one', async () => {
  const drawn = dataUrl('png', large);
  const { timers, show, icon, asked } = await setup({ '/a.png': small });
  await show(drawn);
  assert.deepEqual([asked, icon()], [['/favicon.ico'], drawn]);
  await timers.advanceAsync(30_000);
  await show(dataUrl('png', picture(PNG, 64)));
  assert.equal(icon(), drawn);
  await timers.advanceAsync(30_000);
  await show(drawn, '/a.png');
  assert.equal(icon(), dataUrl('png', small));
});

test('a number that the page paints into its icon does not become the icon', async () => {
  const desk = await setup({ '/a.png': small });
  desk.name('/a.png');
  await desk.show(dataUrl('png', large));
  assert.equal(desk.icon(), dataUrl('png', small));
});

test('a picture that the page has drawn gives way in a later run, too, and the one that the user chose never', async () => {
  const first = await setup();
  await first.show(dataUrl('png', large));
  const next = await setup({ '/a.png': small }, first.stored());
  await next.show('/a.png');
  assert.equal(next.icon(), dataUrl('png', small));
  const own = await setup({ '/a.png': small }, { ...first.stored(), iconDataUrl: 'own' });
  await own.show('/a.png');
  assert.equal(own.icon(), 'own');
});

test('goes on after a server that never finishes', async () => {
  const { timers, show, icon } = await setup({ '/a.png': { status: 200 }, '/favicon.ico': small });
  await show('/a.png');
  assert.equal(icon(), null);
  await timers.advanceAsync(10_000);
  assert.equal(icon(), dataUrl('png', small));
});

test('never replaces what the user has chosen meanwhile', async () => {
  const { timers, show, change, icon } = await setup({ '/a.png': { status: 200 }, '/favicon.ico': small });
  await show('/a.png');
  change({ iconDataUrl: 'own' });
  await timers.advanceAsync(10_000);
  assert.equal(icon(), 'own');
});

test('tries three times, not too often, and again when the icon was taken away', async () => {
  const files: Record<string, Answer> = {};
  const { timers, asked, show, change, icon } = await setup(files);
  await show();
  await show('/a.png');
  assert.equal(asked.length, 1);
  for (let round = 0; round < 4; round++) {
    timers.advance(30_000);
    await show(`/${round}.png`);
  }
  assert.equal(asked.length, 5); // two files in each of two more tries
  change({ iconDataUrl: 'own' });
  change({ iconDataUrl: null });
  files['/b.png'] = large;
  await show('/b.png');
  assert.equal(icon(), dataUrl('png', large));
});

test('takes another icon at another address, but never in place of the one that the user chose', async () => {
  const { show, change, icon } = await setup({ '/a.png': small, '/b.png': large });
  await show('/a.png');
  change({ url: `${site}/shop` });
  assert.equal(icon(), dataUrl('png', small));
  await show('/b.png');
  assert.equal(icon(), dataUrl('png', large));
  change({ iconDataUrl: 'own' });
  change({ url: `${site}/team` });
  await show('/a.png');
  assert.equal(icon(), 'own');
});
