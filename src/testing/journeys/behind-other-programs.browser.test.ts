// The person works in another program while a chat stays open: its messages notify, and do not count as read.
import assert from 'node:assert/strict';
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Application, prepareApplication } from '../desk/application';
import { prepareCoreDebugger } from '../desk/core-debugger';
import { collectNotifications } from '../desk/notifications';
import { until } from '../desk/private-desktop';
import { startTellingSite, telling } from '../desk/telling-site';

/**
 * The field fills the whole page, so a click anywhere in the chat puts the cursor into it. The
 * page reports to its site whether it has the focus.
 */
const PAGE = `<!doctype html><title>Chat</title><body style="margin:0">
<textarea id="field" autofocus style="display:block;width:100vw;height:100vh"></textarea><script>
  ${telling('{ isRead: document.hasFocus() }')}
</script>`;

let site: Awaited<ReturnType<typeof startTellingSite<{ isRead: boolean }>>>;
let app: Application;
let shown: Awaited<ReturnType<typeof collectNotifications>>;
let receive: (message: string) => Promise<unknown>;
let other: string;
beforeAll(async () => {
  site = await startTellingSite((_, response) => void response.end(PAGE));
  const core = await prepareCoreDebugger();
  app = await prepareApplication({ isAttached: false, environment: core.environment, services: site.services('chat') });
  shown = await collectNotifications(app.desktop);
  await app.start();
  // Raises the notification from inside the page, by way of the main process. The message ends up
  // within a string in single quotes, so it must not contain one itself.
  receive = (message) =>
    core.evaluate(
      app.processId(),
      `void __hvCoreTest.core.views.pageOf('custom-000000').mainFrame.run('new Notification(${JSON.stringify(message)})')`,
    );
  // Asking for the active window fails until there is one. The empty answer makes the wait try
  // again.
  const own = await until(() => app.xdotool('getactivewindow').catch(() => ''), 'the window');
  // The clicks below use fixed screen coordinates, so the window has to sit in the corner.
  await app.xdotool('windowmove', own, 0, 0);
  app.desktop.start('zenity', ['--entry', '--title=Other'], app.environment);
  other = await app.findWindow('^Other$');
  await app.xdotool('windowmove', other, 1_290, 300); // nothing of ours lies over it
});
afterAll(async () => {
  // Either may be undefined if the preparation failed halfway.
  await app?.stop();
  await site?.stop();
});

/**
 * Undefined until the page has reported for the first time.
 */
const isRead = () => site.told.get('chat')?.isRead;
const titles = () => shown.map(({ title }) => title);
const clickInChat = () => app.xdotool('mousemove', 700, 500, 'click', 1);

/** What the person did last in our window. */
const BEFORE: Record<string, () => Promise<unknown>> = {
  'wrote in the chat': () => app.xdotool('type', 'halo'),
  'searched in the page': () => app.xdotool('key', 'ctrl+f', 'sleep', 0.5, 'type', 'halo'),
  'closed the settings': () => app.xdotool('key', 'ctrl+comma', 'sleep', 1, 'key', 'Escape'),
  'clicked into the title bar': () => app.xdotool('mousemove', 250, 24, 'click', 1),
};
// The deed names the test and is also the message, so each notification can be told from those of
// earlier tests in the shared list.
for (const [deed, act] of Object.entries(BEFORE)) {
  test(`after the person ${deed}, a chat behind another program notifies`, async () => {
    // Brings the chat back to the same state, whatever the previous test left open. The second
    // click returns the cursor after Escape, and the whole round repeats until the page itself
    // reports the focus.
    await until(async () => {
      await clickInChat();
      await app.xdotool('sleep', 0.3, 'key', 'Escape', 'sleep', 0.3); // the find bar, which may still be open
      await clickInChat();
      await pause(300);
      return isRead();
    }, 'the cursor in the chat');
    await act();
    await pause(500);
    // The coordinates count from the corner of the other window, and the click makes that program
    // the active one.
    await app.xdotool('mousemove', '--window', other, 60, 60, 'click', 1);
    await pause(500); // whoever believes otherwise has said so by now
    await receive(deed);
    await expect.poll(titles, { timeout: 10_000 }).toContain(deed);
    // The page has to agree that it is not being read, or the sender would see a message marked as
    // read that nobody saw.
    assert.equal(isRead(), false);
  }, 60_000);
}

test('so does one whose notification was clicked on another virtual desktop', async () => {
  // Desktops count from 0, so this moves to the second of two, while our window stays on the
  // first.
  await app.xdotool('set_num_desktops', 2, 'set_desktop', 1);
  // Needs the notification from the first test above, so this test cannot run by itself.
  shown.click('wrote in the chat');
  await pause(1_500);
  await receive('from the other desktop');
  await expect.poll(titles, { timeout: 10_000 }).toContain('from the other desktop');
}, 60_000);

test('and none while the person looks at the chat', async () => {
  // Back on the first desktop, the click gives the chat the focus, and the page has to confirm it
  // before the message comes.
  await app.xdotool('set_desktop', 0);
  await clickInChat();
  await until(isRead, 'the cursor in the chat');
  await pause(500);
  await receive('seen');
  // A notification that must not come can only be waited out. The ones that should come are polled
  // for instead.
  await pause(1_500);
  assert.ok(!titles().includes('seen'));
}, 60_000);
