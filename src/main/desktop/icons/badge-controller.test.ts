/*
 * Drives the badge controller and the taskbar overlay together on a memory host, and checks what
 * arrives at the dock, the badge count and the taskbar button. The platform passed to setup picks
 * the path under test. Calls to the dock and the taskbar are recorded in order, so a test can also
 * prove that nothing was sent. Time moves only when a test advances the manual timers.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { createManualTimers } from '../../../testing/fixtures/manual-timers';
import { createMemoryHost } from '../../../testing/memory-host/memory-host';
import { nullLogger } from '../../base/logging/logger';
import { createBadgeController } from './badge-controller';
import { createTaskbarOverlay } from './taskbar-overlay';

function setup(platform: 'win32' | 'darwin' | 'linux') {
  const host = createMemoryHost({ platform });
  const dock: string[] = [];
  host.app.setDockText = (text) => void dock.push(text);
  const window = host.createWindow({ kind: 'main', isHidden: true });
  const taskbar: string[] = [];
  // An empty string records that the overlay was cleared, whatever description came with it.
  window.setTaskbarOverlay = (image, description) => void taskbar.push(image ? description : '');
  const timers = createManualTimers();
  const overlay = createTaskbarOverlay({ platform, images: host.images, lang: () => 'en', timers, log: nullLogger });
  overlay.follow(window);
  const badge = createBadgeController({ host, overlay, lang: () => 'en', log: nullLogger });
  return { host, badge, overlay, window, timers, dock, taskbar };
}

test('the dock shows a number, else a dot, and nothing behind the privacy screen', () => {
  const { host, badge, dock } = setup('darwin');
  badge.setCount(0, true);
  assert.deepEqual([host.drive.badgeCount, dock.at(-1)], [0, '•']);
  badge.setCount(3, true);
  assert.equal(host.drive.badgeCount, 3);
  badge.setHidden(true);
  // While hidden the new count is only stored; the 4 appears once the privacy screen is off.
  badge.setCount(4);
  assert.deepEqual([host.drive.badgeCount, dock.at(-1)], [0, '']);
  badge.setHidden(false);
  assert.equal(host.drive.badgeCount, 4);
});

/**
 * Fills in just the signature and the two sizes, at the offsets where PNG keeps them. The length
 * pads the data so that the byte limit can be tested.
 */
function png(width: number, height: number, length = 40): string {
  const bytes = Buffer.alloc(length);
  bytes.set([137, 80, 78, 71, 13, 10, 26, 10]);
  bytes.writeUInt32BE(width, 16);
  bytes.writeUInt32BE(height, 20);
  return `data:image/png;base64,${bytes.toString('base64')}`;
}

test('the taskbar shows the number that the page draws, and keeps it when the next one is no such picture', () => {
  const { badge, taskbar } = setup('win32');
  badge.setCount(0, true);
  badge.setOverlay(png(32, 32), 5);
  assert.deepEqual(taskbar, ['Halvana — new messages', 'Halvana — 5 unread']);
  const jpeg = `data:image/png;base64,${Buffer.from([0xff, 0xd8, 0xff, 0xe0, 1, 2, 3, 4, 5]).toString('base64')}`;
  // In order: a side above 256, one byte above 64 KiB, JPEG bytes under a PNG prefix, no data, and
  // no prefix. The second has 87,384 base64 characters, still within the 87,386 allowed, so it is
  // the byte count that refuses it.
  for (const bad of [png(300, 300), png(32, 32, 65_537), jpeg, 'data:image/png;base64,', 'x']) badge.setOverlay(bad, 6);
  assert.equal(taskbar.length, 2);
  badge.setHidden(true);
  badge.setHidden(false);
  // Unhiding added no entry, as the picture then held was the unreadable 'x'. Taking the picture
  // away lets the stored dot show.
  badge.setOverlay(null, 0);
  assert.deepEqual(taskbar.slice(2), ['', 'Halvana — new messages']);
});

test('the mark of a shared screen covers the badge and comes back after the taskbar has lost it', () => {
  const { badge, overlay, window, timers, taskbar } = setup('win32');
  overlay.setScreenShare(true);
  badge.setCount(0, true);
  assert.deepEqual(taskbar, ['Sharing your screen']);
  // Emptied so that the next count covers only what is sent again after the window is shown.
  taskbar.length = 0;
  window.showWithoutFocus();
  timers.advance(2_000);
  assert.equal(taskbar.length, 3);
  overlay.setScreenShare(false);
  assert.equal(taskbar.at(-1), 'Halvana — new messages');
  window.destroy();
  assert.equal(timers.pending(), 0);
});
