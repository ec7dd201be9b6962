// The Tab key leads from page to page by the browser's own order, with nothing attached to it.
import assert from 'node:assert/strict';
import { setTimeout as pause } from 'node:timers/promises';
import { onTestFinished, test } from 'vitest';
import { until } from '../desk/private-desktop';
import { startTellingSite, telling } from '../desk/telling-site';
import { startUnattachedApplication } from '../desk/unattached-application';

const PAGE = `<!doctype html><title>Chat</title><body style="margin:0">
<textarea id="field" autofocus style="display:block;width:100vw;height:100vh;box-sizing:border-box"></textarea><script>
  ${telling("{ hasKeyboard: field.matches(':focus') }")}
  onkeydown = ({ key }) => void (key === 'F8' && open('/popup')); // false would keep the Tab key
</script>`;
/** Elsewhere a screen reader would not say the first control. */
const SAID = '[role=application] button:focus-visible';
const RINGED = `document.hasFocus() && document.activeElement.matches('${SAID}')`;
const IN_PAGE = [700, 500] as const;
/** Each of several faults showed only now and then. */
const TURNS = 5;
const BACK_MS = 1_000;

test('the Tab key leads out of a service or its popup to the window, and to what closes the popup', async () => {
  const site = await startTellingSite<{ hasKeyboard: boolean }>((_, response) => response.end(PAGE));
  onTestFinished(site.stop);
  const { app, inOwnPage, click } = await startUnattachedApplication({ services: site.services('chat', 'mail') });
  onTestFinished(app.stop);
  const hasKeyboard = (page: string) => site.told.get(page)?.hasKeyboard;
  const leave = async (page: string, key: string) => {
    await until(() => click(IN_PAGE).then(() => pause(300, hasKeyboard(page))), `the keyboard in ${page}`);
    await app.xdotool('key', key);
    await until(() => inOwnPage(RINGED), `the ring after ${key} in ${page}`);
    await pause(BACK_MS);
    assert.deepEqual([await inOwnPage(RINGED), hasKeyboard(page)], [true, false]);
  };
  for (let turn = 0; turn < TURNS; turn++) for (const key of ['Tab', 'shift+Tab']) await leave('chat', key);
  await click(IN_PAGE);
  await until(() => hasKeyboard('chat'), 'the keyboard in the service');
  await app.xdotool('key', 'F8');
  await until(() => hasKeyboard('popup'), 'the popup');
  for (let turn = 0; turn < TURNS; turn++) await leave('popup', 'Tab');
  await until(() => click(IN_PAGE).then(() => pause(300, hasKeyboard('popup'))), 'the keyboard in the popup');
  await app.xdotool('key', 'shift+Tab');
  await until(() => !hasKeyboard('popup'), 'the way out');
  await pause(BACK_MS);
  await app.xdotool('key', 'Return');
  await until(() => hasKeyboard('chat'), 'the end of the popup');
}, 300_000);
