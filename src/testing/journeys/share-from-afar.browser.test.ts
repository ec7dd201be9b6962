// What others can do about screen sharing: a live viewer cannot begin it, and the hub can forbid it.
import { expect, onTestFinished, test } from 'vitest';
import { launchViewerBrowser, openViewer } from '../desk/live-viewer';
import { SOON, startMeeting } from '../desk/meeting-application';
import { inOwnNetwork, plugInCable } from '../desk/own-network';
import { invoke } from '../desk/two-applications';
import { allowLiveView, LIVE_PIN } from '../desk/watched-application';

// Runs a meeting page in an application that has its own server, and reads from the page how its
// request for the screen ended. First a live viewer is in control, and both the viewer's click and
// a click in the page itself are refused without a picker. Once the viewer has gone, sharing
// works, until the hub announces that it is off.
inOwnNetwork(import.meta.filename, () => {
  test('a live viewer cannot share the screen, and the hub can forbid it', { timeout: 240_000 }, async () => {
    plugInCable();
    const { app, page, seen, click, findPicker, shareWhiteboard } = await startMeeting({ server: 'own' });
    await allowLiveView(app);
    const browser = await launchViewerBrowser();
    onTestFinished(() => browser.close());
    const isRefused = async () => {
      await expect.poll(() => seen(), SOON).toBe('NotAllowedError');
      expect(findPicker()).toBeUndefined();
    };

    const viewer = await openViewer(browser, app.server.server);
    await viewer.watch('Meetings');
    await viewer.givePin(LIVE_PIN);
    await viewer.click(0.5, 0.05);
    await viewer.page.getByText('Screen sharing starts only on the PC').waitFor();
    await isRefused();
    await click(page, 'button');
    await app.ui.getByText('Somebody is using Meetings through Live View').first().waitFor();
    await isRefused();
    await viewer.end();
    // Sharing is tried only after the session has vanished from the status, since an open one
    // would still refuse it.
    await expect.poll(() => invoke(app, 'liveView:status'), SOON).toMatchObject({ sessions: [] });

    await shareWhiteboard();
    const { links } = app.server.server.hub;
    links.changeHello((hello) => ({ ...hello, features: [...hello.features, 'screen_share_off'] }));
    // Cutting the links makes the application connect again and hear the changed hello; the
    // running share must then end.
    for (const link of links.list()) link.cut();
    await expect.poll(() => seen(), SOON).toBe('ended');
    await click(page, 'button');
    await isRefused();
  });
});
