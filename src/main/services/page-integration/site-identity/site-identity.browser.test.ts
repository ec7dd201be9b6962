// Pictures and sites as they really are, in the real browser.
import assert from 'node:assert/strict';
import { PNG } from 'pngjs';
import { afterAll, beforeAll, test } from 'vitest';
import type { Host, Image } from '../../../../host/api';
import type { ServiceInstance } from '../../../../shared/services/service';
import { until } from '../../../../testing/desk/private-desktop';
import { testService } from '../../../../testing/fixtures/test-views';
import { type RealDesk, startRealDesk } from '../../../../testing/host-contract/real-desk';
import { nullLogger } from '../../../base/logging/logger';
import { systemTimers } from '../../../base/timing/timers';
import type { PageHookContext } from '../../views/hooks/feature-hook';
import { createRasterizer, type Rasterizer } from '../rasterizer/rasterizer';
import { createSiteIcons } from './site-icons';
import { createSiteNames } from './site-names';

const RED = [0, 0, 255, 255]; // blue, green, red, alpha
const NOTHING = [0, 0, 0, 0];

function redPng(width: number, height: number): Buffer {
  const png = new PNG({ width, height });
  for (let at = 0; at < png.data.length; at += 4) png.data.set([255, 0, 0, 255], at);
  return PNG.sync.write(png);
}
const dataUrl = (type: string, bytes: Buffer) => `data:image/${type};base64,${bytes.toString('base64')}`;
const pixelAt = (image: Image | null, x: number, y: number, scale = 1) => {
  const start = (y * (image?.size().width ?? 0) * scale + x) * 4;
  return [...(image?.pixels(scale).subarray(start, start + 4) ?? [])];
};

let desk: RealDesk;
let host: Host;
let rasterizer: Rasterizer;
let end = async () => 0;

beforeAll(async () => {
  desk = await startRealDesk(({ url }, response) => {
    if (url === '/touch.png') response.end(redPng(180, 180));
    else if (url === '/chat') {
      const links = '<link rel="icon" href="/missing.png"><link rel="apple-touch-icon" href="/touch.png">';
      response.writeHead(200, { 'Content-Type': 'text/html' }).end(`<!doctype html><title>(2) Acme</title>${links}`);
    } else if (url === '/missing.png') response.writeHead(404).end('no');
    else return false;
    return true;
  });
  const started = await desk.start();
  host = started.host;
  end = started.end;
  rasterizer = createRasterizer({ ...host, timers: systemTimers, log: nullLogger });
});
afterAll(async () => {
  await end();
  await desk?.stop();
});

test('draws a flat picture in the middle of a square, for usual and for sharp screens', async () => {
  const svg =
    '<svg xmlns="http://www.w3.org/2000/svg" width="24" height="12"><rect width="24" height="12" fill="red"/></svg>';
  const image = await rasterizer.rasterize(svg, 64);
  assert.deepEqual([pixelAt(image, 0, 15), pixelAt(image, 0, 16), pixelAt(image, 63, 47)], [NOTHING, RED, RED]);
  assert.deepEqual([pixelAt(image, 0, 31, 2), pixelAt(image, 127, 32, 2)], [NOTHING, RED]);
});

test('fits a picture without enlarging it, and has nothing for what is none', async () => {
  const sizeOf = async (png: Buffer) => (await rasterizer.fitImage(dataUrl('png', png), 64))?.size() ?? null;
  assert.deepEqual(await sizeOf(redPng(512, 256)), { width: 64, height: 32 });
  assert.deepEqual(await sizeOf(redPng(16, 16)), { width: 16, height: 16 });
  assert.equal(await sizeOf(redPng(16, 16).subarray(0, 40)), null);
  assert.equal(await rasterizer.rasterize('<svg xmlns="http://www.w3.org/2000/svg"/>', 64), null);
});

test('a service takes the icon and the name of its site', async () => {
  const address = `${desk.sites.first}/chat`;
  let service = testService('a', { type: 'custom', name: 'Custom service', url: address });
  const sites = {
    registry: {
      get: () => service,
      update: (_id: string, patch: object): ServiceInstance => (service = { ...service, ...patch }),
    },
    isOnServiceHost: () => true,
    rasterizer,
    timers: systemTimers,
    log: nullLogger,
  };
  const { page } = host.createView({ partition: 'persist:svc-a' });
  const context = { instance: service, page } as PageHookContext;
  for (const { viewHook } of [createSiteIcons(sites), createSiteNames(sites)]) viewHook.onView?.(context);
  await page.load(address);
  await until(() => service.iconDataUrl, 'the icon', 15_000);
  assert.equal(service.iconDataUrl, dataUrl('png', redPng(180, 180)));
  assert.equal(service.name, 'Acme');
});
