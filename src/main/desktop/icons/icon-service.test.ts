/*
 * Checks which picture the icon service chooses, what it keeps, and what it falls back to. The
 * rasterizer here draws nothing: it notes each input in a list, so an input that is not noted
 * again was answered from the cache. The tray test needs real files and writes them to a temporary
 * folder, which is removed at the end.
 */
import assert from 'node:assert/strict';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, test } from 'vitest';
import type { Image } from '../../../host/api';
import { createMemoryImage, memoryImages } from '../../../testing/memory-host/memory-images';
import { nullLogger } from '../../base/logging/logger';
import { createIconService } from './icon-service';

const folder = mkdtempSync(join(tmpdir(), 'icons-'));
afterAll(() => rmSync(folder, { recursive: true }));

/**
 * One object stands for every successful drawing, so comparing by identity is enough to tell
 * success from null.
 */
const drawn = createMemoryImage([]);
function setup({ appFolder = folder, fails = [] as string[], platform = 'linux' as const } = {}) {
  const asked: string[] = [];
  const draw = async (what: string): Promise<Image | null> => {
    asked.push(what);
    // Reads the list at each call, so a test that empties it later makes the same input succeed.
    return fails.includes(what) ? null : drawn;
  };
  const icons = createIconService({
    app: { platform, appFolder, resourcesFolder: null },
    images: memoryImages,
    rasterizer: { rasterize: draw, rasterizeImage: draw },
    getDefinition: (type) => (type === 'chat' ? { icon: '<svg fill="currentColor"/>' } : undefined),
    log: nullLogger,
  });
  return { icons, asked, fails };
}

test("a service has its own picture, else the catalog's; what failed is tried again", async () => {
  const { icons, asked, fails } = setup({ fails: ['own'] });
  // The own picture fails, so the result is the catalog's.
  assert.equal(await icons.serviceIcon('chat', 'own'), drawn);
  await Promise.all([icons.serviceIcon('chat', null), icons.serviceIcon('chat', null)]);
  // The catalog icon was asked for three times, two of them at once, yet drawn once. Its
  // currentColor has been replaced by the neutral grey.
  assert.deepEqual(asked, ['own', '<svg fill="#8a8a9c"/>']);
  fails.length = 0;
  await icons.serviceIcon('chat', 'own');
  assert.equal(asked.at(-1), 'own');
  assert.equal(await icons.serviceIcon('unknown', null), null);
});

test('keeps the last sixteen pictures of services', async () => {
  const { icons, asked } = setup();
  // Seventeen pictures, "icon 0" to "icon 16", are one more than the cache holds, so "icon 0" is
  // dropped. Asking for "icon 16" again draws nothing, while "icon 0" is drawn anew.
  for (let number = 0; number < 17; number++) await icons.serviceIcon('chat', `icon ${number}`);
  await icons.serviceIcon('chat', 'icon 16');
  await icons.serviceIcon('chat', 'icon 0');
  assert.deepEqual(asked.slice(-2), ['icon 16', 'icon 0']);
});

test('the tray has its picture in each scale that exists, and one is drawn when there is none', async () => {
  const png = Buffer.alloc(24);
  png.set([0x89, 0x50, 0x4e, 0x47]);
  png.writeUInt32BE(16, 16);
  png.writeUInt32BE(16, 20);
  mkdirSync(join(folder, 'resources/tray'), { recursive: true });
  for (const name of ['tray-color', 'tray-color@2x']) writeFileSync(join(folder, `resources/tray/${name}.png`), png);
  const { icons } = setup();
  assert.deepEqual((await icons.trayIcon(false)).scales, [1, 2]);

  // The folder has no unread picture and no brand mark, so this is the painted fallback plus a
  // dot, 24 wide on Linux. The plain one needs a folder without files, as this one would give the
  // PNG.
  const unread = await icons.trayIcon(true);
  const plain = await setup({ appFolder: '/nowhere' }).icons.trayIcon(false);
  assert.deepEqual([unread.size().width, plain.size().width], [24, 24]);
  assert.notDeepEqual(unread.pixels(), plain.pixels());
});
