// An update that the dashboard asked for, while the person talks in a window of its own. Nothing is attached to the
// browser: a page that opens a popup would stand still.
import { expect, onTestFinished, test } from 'vitest';
import { startApplication } from '../desk/application';
import { prepareCoreDebugger } from '../desk/core-debugger';
import { until } from '../desk/private-desktop';
import { startTellingSite, telling } from '../desk/telling-site';

/**
 * Both windows show this page, and `opener` tells them apart. In the first one a click opens
 * '/call'; in that popup a click starts a tone, and further clicks change nothing. Browsers let
 * sound run only after the person has done something, so the call counts once its state is
 * 'running'. A key closes the popup and with it the call; in the first window it does nothing.
 */
const PAGE = `<!doctype html><body style="height: 100vh"><script>
  let call;
  ${telling("{ isCalling: call?.state === 'running' }")}
  onclick = async () => {
    if (!opener) return void open('/call');
    if (call) return;
    call = new AudioContext();
    const voice = call.createOscillator();
    voice.connect(call.destination);
    voice.start();
  };
  onkeydown = () => opener && close();
</script>`;
const WAIT_MS = 20_000;

test('it waits until the call is over', { timeout: 180_000 }, async () => {
  const site = await startTellingSite<{ isCalling: boolean }>((_, response) => response.end(PAGE));
  onTestFinished(site.stop);
  const core = await prepareCoreDebugger();
  const app = await startApplication({
    isAttached: false,
    services: site.services('chats'),
    environment: { ...core.environment, HV_TEST_UPDATE_FEED_URL: 'http://127.0.0.1:9/', HV_TEST_IDLE_S: '3600' },
  });
  onTestFinished(app.stop);
  const inCore = <Value>(code: string) => core.evaluate<Value>(app.processId(), code);
  const window = await until(() => app.xdotool('getactivewindow').catch(() => ''), 'the window', WAIT_MS);
  const click = () => app.xdotool('mousemove', '--window', window, 640, 450, 'sleep', 0.6, 'click', 1);
  await site.sees('chats', { isCalling: false });
  // One click is not enough: the first opens the popup, and a later one at the same place starts
  // the call in it.
  await until(() => click().then(() => site.told.get('call')?.isCalling), 'the call', WAIT_MS);

  // The update has to be there before it is asked for, so that the call is what holds it back and
  // not a download.
  await inCore('__hvUpdaterTest.simulateDownloaded("0.6.0")');
  await inCore('__hvCoreTest.features.updates.remoteUpdate({ install: "when_idle" })');
  const countdown = () => inCore('__hvCoreTest.features.updates.status().remoteRequest.countdownUntil');
  // No countdown has begun, as the call is running.
  expect(await countdown()).toBeNull();
  await app.xdotool('key', 'x'); // hangs up
  // Shows that the request was kept and not dropped: with the popup gone, the countdown begins
  // without being asked for again.
  await expect.poll(countdown, { timeout: 45_000 }).not.toBeNull();
});
