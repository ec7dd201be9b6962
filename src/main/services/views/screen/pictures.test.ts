/*
 * Drives the whole manager on a memory host and checks which pictures overlays, switches and the
 * panel get, along with what is visible and who has the keyboard meanwhile. `setup` leaves a on
 * screen and b open behind it, and counts the captures of each in `taken`, which tells a reused
 * picture from a new one. Tests replace the picture source with `setPicture` to make a page late,
 * blank or silent.
 */
import { expect, test } from 'vitest';
import type { Image } from '../../../../host/api';
import { createTestManager } from '../../../../testing/fixtures/test-manager';
import { testService } from '../../../../testing/fixtures/test-views';
import { createMemoryHost } from '../../../../testing/memory-host/memory-host';
import { memoryImages } from '../../../../testing/memory-host/memory-images';

/** A picture whose pixels all have one colour, or two. */
function picture(isPainted = true): Image {
  // Four bytes for each pixel, 5 760 in all. The first 400 bytes, 100 pixels, turn dark when
  // painted: the values then lie 200 - 10 = 190 apart, far over the tolerance of 6. Without them
  // the range is 0 and the picture counts as empty.
  const pixels = new Uint8Array(48 * 30 * 4).fill(200);
  if (isPainted) pixels.fill(10, 0, 400);
  return memoryImages.fromPixels([{ width: 48, height: 30, scale: 1, pixels, alpha: 'straight' }]);
}

async function setup() {
  const tested = createTestManager(createMemoryHost(), { services: [testService('a'), testService('b')] });
  // The order matters: the service opened last is the active one, so a is on screen in the tests.
  await tested.open('b');
  await tested.open('a');
  const taken = { a: 0, b: 0 };
  for (const id of ['a', 'b'] as const) {
    tested.drive(id).setPicture(() => {
      taken[id]++;
      return picture();
    });
  }
  return { ...tested, taken };
}
/**
 * The last dot asks for at least one character of data, so a bare prefix does not pass.
 */
const isPicture = expect.stringMatching(/^data:image\/jpeg;base64,./);

test('an overlay gets a picture of the page, which stays on screen until it is taken', async () => {
  const { manager, isShown, pageOf, taken, timers } = await setup();
  // Not awaited yet, because the next line looks at the page while its picture is still being
  // taken.
  const opening = manager.setOverlay(true, 'plain');
  expect(isShown('a')).toBe(true);
  expect(await opening).toEqual(isPicture);
  expect(isShown('a')).toBe(false);
  expect(manager.downloadOrigin(pageOf('a')).visible).toBe(true); // only a menu covers it
  // The service is hidden by now, so there is nothing to picture. The call still changes the mode
  // to "blur", which no longer counts as a small cover.
  expect(await manager.setOverlay(true, 'blur')).toBeNull();
  expect(manager.downloadOrigin(pageOf('a')).visible).toBe(false);
  await manager.setOverlay(false);
  expect(isShown('a')).toBe(true);

  expect(await manager.setOverlay(true, 'plain')).toEqual(isPicture);
  // No time has passed and size, mode and address are the same, so the picture from the first
  // opening is used again.
  expect(taken.a).toBe(1);
  await manager.setOverlay(false);
  timers.advance(1_500);
  // The old picture has aged out, so this takes a second one. The overlay right after it wants the
  // same key and shares that capture: the count is 2, not 3.
  manager.prefetchSnapshot();
  await manager.setOverlay(true, 'plain');
  expect(taken.a).toBe(2);
});

test('a dialog has the keyboard until it closes, not until its picture has faded', async () => {
  const { manager, pageOf, window, isShown } = await setup();
  // Asks the window first, then the page of a; null means that neither has the keyboard.
  const holder = () => (window.page?.isFocused ? 'window' : pageOf('a').isFocused ? 'service' : null);
  expect(holder()).toBe('service');
  manager.noteCursor(0, true, false); // its code has yet to load
  expect(holder()).toBe('window');
  await manager.setOverlay(true, 'blur');
  manager.noteCursor(0, false, false);
  // The overlay is still open and hides the service, yet the keyboard is back there: the two are
  // decided separately.
  expect([holder(), isShown('a')]).toEqual(['service', false]);
  manager.waitForWindow();
  manager.noteCursor(0, false, true); // it had a field of the window opened
  await manager.setOverlay(false);
  expect(holder()).toBe('window');
});

test('a click in the window leaves the keyboard there until its page has told what that opened', async () => {
  const { manager, pageOf, window, timers } = await setup();
  // Stands for the click, since `setup` leaves the keyboard with service a.
  window.page?.focus();
  manager.waitForWindow();
  manager.restoreFocus();
  expect(window.page?.isFocused).toBe(true);
  manager.noteCursor(0, false, false); // nothing
  timers.advance(50);
  manager.noteCursor(0, false, false);
  expect(pageOf('a').isFocused).toBe(true);
});

test('an overlay opens without a picture when the page does not paint, and never with one from behind a lock', async () => {
  const { manager, drive, isShown, timers } = await setup();
  // This promise never settles, so only the time limit of 2 000 ms can end the wait. The overlay
  // then opens all the same, with null for its picture.
  drive('a').setPicture(() => new Promise(() => {}));
  const waiting = manager.setOverlay(true, 'blur');
  await timers.advanceAsync(2_000);
  expect([await waiting, isShown('a')]).toEqual([null, false]);
  await manager.setOverlay(false);

  let finish = (_image: Image) => {};
  drive('a').setPicture(() => new Promise((resolve) => (finish = resolve)));
  const racing = manager.setOverlay(true, 'plain');
  // The lock falls between the request and the finished picture. What counts is the state after
  // the capture, so the picture is dropped although it was allowed when asked for.
  manager.setLocked(true);
  finish(picture());
  expect(await racing).toBeNull();
  expect(await manager.setOverlay(true, 'plain')).toBeNull();
});

test('an animated switch gets pictures of both services, and the new one shows when it is over', async () => {
  const { manager, isShown, pageOf } = await setup();
  manager.noteComing('b');
  expect(await manager.switchSnapshot()).toEqual(isPicture);
  // The keyboard goes to b before it is active, while a is still the one on screen.
  expect([isShown('a'), pageOf('b').isFocused]).toEqual([true, true]);
  manager.activate('b', { transition: true });
  expect(await manager.switchTargetSnapshot()).toEqual(isPicture);
  expect(isShown('b')).toBe(false);
  manager.switchDone();
  expect([isShown('b'), pageOf('b').isFocused]).toEqual([true, true]);

  manager.noteComing('a');
  // No `activate` came between, so b is still the active service and has to get the keyboard back.
  manager.switchDone(); // given up before it began
  expect(pageOf('b').isFocused).toBe(true);
});

test('a page that paints late gets a few chances, unless the switch is over', async () => {
  const { manager, drive, timers } = await setup();
  let isPainted = false;
  drive('b').setPicture(() => picture(isPainted));
  manager.activate('b', { transition: true });
  let taken: string | null = null;
  void manager.switchTargetSnapshot().then((data) => (taken = data));
  // Attempts are 200 ms apart: those at 0 and 200 ms find one plain colour, and the one at 400 ms
  // finds the painted page.
  await timers.advanceAsync(300);
  expect(taken).toBeNull();
  isPainted = true;
  await timers.advanceAsync(100);
  expect(taken).toEqual(isPicture);

  drive('a').setPicture(() => picture(false));
  manager.activate('a', { transition: true });
  const late = manager.switchTargetSnapshot();
  // Activating b directly makes a no longer current, so its target picture ends as null instead of
  // being tried again.
  manager.activate('b');
  expect(await late).toBeNull();
});

test('the panel takes the place of the service, also in pictures', async () => {
  const { host, manager, isShown, window } = await setup();
  const panel = host.createView({ partition: 'panel' });
  await panel.page.load('https://dashboard.example/');
  host.drive.page(panel.page).setPicture(() => picture());
  let detached = 0;
  manager.onPanelDetached(() => detached++);
  manager.showPanel(panel);
  expect([panel.isVisible, panel.page.isFocused]).toEqual([true, true]);
  expect(await manager.setOverlay(true, 'blur')).toEqual(isPicture);
  expect(panel.isVisible).toBe(false);
  await manager.setOverlay(false);
  manager.showPanel(null);
  // Taking the panel away with null is the caller's own wish and is not reported; activating a
  // service while the panel is there is reported once, as below.
  expect([isShown('a'), window.views.includes(panel), detached]).toEqual([true, false, 0]);
  manager.showPanel(panel);
  manager.activate('a');
  expect(detached).toBe(1);
  panel.page.close();
  expect(manager.showPanel(panel)).toBe(false);
});
