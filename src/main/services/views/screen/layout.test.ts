/*
 * Runs the views on a memory host with timers that the tests move by hand, and checks which view
 * is sized, visible or focused. `setup` makes services a and b; a test opens what it needs,
 * changes the layout, the hold, the window or the panel, and looks at the outcome. Where a limit
 * counts to the millisecond, time goes to 1 ms before it and then onto it.
 */
import { expect, test } from 'vitest';
import { createTestViews, testService } from '../../../../testing/fixtures/test-views';
import { createMemoryHost } from '../../../../testing/memory-host/memory-host';

function setup() {
  const host = createMemoryHost();
  return { host, ...createTestViews(host, { services: [testService('a'), testService('b')] }) };
}

test('the shown view follows every new size, hidden ones only when it has settled', async () => {
  const { views, open, timers } = setup();
  const hidden = await open('b');
  const shown = await open('a');
  // Lets a wait for hidden bounds that opening may have started run out, so that `before` counts
  // no call still to come.
  await timers.advanceAsync(250);
  const before = hidden.boundsCalls;
  for (const width of [700, 690, 680, 670, 660]) {
    views.layout.setUiRectangle({ x: 200, y: 40, width, height: 600 });
    timers.advance(40);
    expect(shown.view.bounds.width).toBe(width);
  }
  // Every new size restarts the wait of 250 ms. The last one came 40 ms ago, so 40 + 209 = 249 ms
  // have passed here and the next millisecond ends it: five sizes cost the hidden view one call.
  timers.advance(209);
  expect(hidden.boundsCalls).toBe(before);
  timers.advance(1);
  expect([hidden.boundsCalls, hidden.view.bounds.width]).toEqual([before + 1, 660]);
});

test('a switch that the UI page forgets ends soon after the service is ready', async () => {
  const { views, open, timers } = setup();
  const view = await open('a');
  // The service is ready already, so the grace of 4 000 ms starts with the hold itself.
  views.switchHold.setSwitchHold('a');
  expect(view.view.isVisible).toBe(false);
  timers.advance(3_999);
  expect(view.view.isVisible).toBe(false);
  timers.advance(1);
  expect(view.view.isVisible).toBe(true);
});

test('a switch to a service that never becomes ready ends too', async () => {
  const { views, open, timers } = setup();
  const view = await open('a');
  // A failed load is not usable, so no grace starts and only the maximum of 32 000 ms ends the
  // hold.
  view.load.note({ type: 'failed', error: { code: 'x', message: '', kind: 'dns', retryAt: null } });
  views.switchHold.setSwitchHold('a');
  timers.advance(31_999);
  expect(views.stage.heldId).toBe('a');
  timers.advance(1);
  expect(views.stage.heldId).toBeNull();
});

test('a hidden page that takes the keyboard loses it again', async () => {
  const { views, open, timers } = setup();
  const hidden = await open('b');
  const shown = await open('a');
  views.stage.recheck();
  expect(shown.page.isFocused).toBe(true);
  hidden.page.focus();
  timers.advance(50);
  expect(shown.page.isFocused).toBe(true);
});

test('the keyboard that nobody could have while the window was in the back is handed over later', async () => {
  const { views, open, window } = setup();
  window.minimize();
  const view = await open('a');
  expect(view.page.isFocused).toBe(false);
  window.restore();
  window.focus();
  views.stage.recheck();
  expect(view.page.isFocused).toBe(true);
});

test('the team panel takes the place of the service, except behind the privacy screen', async () => {
  const { host, views, open, window } = setup();
  const view = await open('a');
  const panel = host.createView({ partition: 'persist:panel' });
  const ends: string[] = [];
  views.teamPanel.onDetached((why) => ends.push(why));
  views.teamPanel.show(panel);
  expect([view.view.isVisible, panel.isVisible, panel.bounds.x]).toEqual([false, true, 200]);
  const { gates } = views.stage;
  // The privacy screen takes the panel out of the window without reporting an end: `ends` holds
  // just the 'gone' of the closed page below.
  views.stage.change({ gates: { ...gates, privacyActive: () => true } });
  expect(window.views).not.toContain(panel);
  views.stage.change({ gates });
  panel.page.close();
  views.stage.recheck();
  expect([view.view.isVisible, ends]).toEqual([true, ['gone']]);
});
