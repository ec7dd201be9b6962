import assert from 'node:assert/strict';
import { test } from 'vitest';
import { createMemoryHost } from '../../../testing/memory-host/memory-host';
import { CAST_MESSAGES } from '../../in-page/cast-wire';
import type { Cast } from './casts';
import { serveDisplayMedia } from './display-media';

const LOST = 'https://lost.example/';

test.each([
  ['the page shows another document', 'https://next.example/'],
  ['the next document cannot be loaded', LOST],
])('a capture ends when %s', async (_name, next) => {
  const host = createMemoryHost({
    loadDocument: (url) => (url === LOST ? { error: { code: -106, description: 'ERR_INTERNET_DISCONNECTED' } } : {}),
  });
  const [{ page }, source] = [host.createView({ partition: 'meeting' }), host.createView({ partition: 'shown' })];
  await Promise.all([page.load('https://meeting.example/'), source.page.load('https://shown.example/')]);
  const ended: string[] = [];
  const cast: Cast = { setLimits() {}, pictureTaken() {}, stop: () => void ended.push('pictures') };
  serveDisplayMedia({
    page,
    casts: { start: () => cast },
    screens: { cast: () => cast },
    ask: async () => ({ video: source.page.mainFrame!, onEnded: () => void ended.push('told') }),
  });
  const limits = { maxWidth: 640, maxHeight: 360, maxFps: 30 };
  assert.equal(await host.drive.page(page).request(CAST_MESSAGES.start, 1, limits), true);
  assert.deepEqual(ended, []);

  await page.load(next).catch(() => {});
  assert.deepEqual(ended, ['pictures', 'told']);
});
