// Live view from end to end: the whole application, its local server, and the dashboard's viewer in a second browser.
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { inOwnNetwork } from '../desk/own-network';
import {
  CHAT,
  LIVE_PIN,
  LOCK_PIN,
  MAIL,
  soon,
  startWatchedApplication,
  type WatchedApplication,
} from '../desk/watched-application';

const LIMIT = { timeout: 180_000 };

inOwnNetwork(import.meta.filename, () => {
  let desk: WatchedApplication;
  beforeAll(async () => {
    desk = await startWatchedApplication({ settings: { privacyScreen: { enabled: true } } });
  }, LIMIT.timeout);
  afterEach(() => desk.endSession(), LIMIT.timeout);
  afterAll(() => desk?.stop());

  test('one code on both sides, a picture only after the PIN, and none behind the lock', LIMIT, async () => {
    const { app, invoke, session, read } = desk;
    const viewer = await desk.newViewer();
    await viewer.watch('Chat');
    const code = await viewer.code();
    expect(await session()).toMatchObject({ sas: code, state: 'connected', video: null });
    await soon(() => app.ui.getByTestId('liveview-banner').innerText()).toContain(code.replace(/^.../, '$& '));
    await viewer.givePin('909091');
    await viewer.page.getByText('Attempts left: 4').waitFor();
    expect(await session()).toMatchObject({ capture: null });

    await viewer.givePin(LIVE_PIN);
    await viewer.sees(CHAT);
    await viewer.page.getByRole('radio', { name: 'Real size' }).click();
    await soon(async () => {
      const [{ width, height }, real] = await Promise.all([
        viewer.seen(),
        read(CHAT, '[innerWidth, innerHeight]') as Promise<number[]>,
      ]);
      return Math.max(Math.abs(width - real[0]!), Math.abs(height - real[1]!));
    }).toBeLessThanOrEqual(2);

    await invoke('lock:lockNow');
    await viewer.sees('neutral');
    await invoke('lock:unlock', LOCK_PIN);
    await viewer.sees(CHAT);
    await invoke('privacyScreen:enter');
    await viewer.sees('neutral');
    await invoke('privacyScreen:exit', null);
    await viewer.sees(CHAT);

    await invoke('liveView:stop');
    expect(await viewer.endReason()).toBe('user_stopped');
    expect(await invoke('liveView:history')).toContainEqual(
      expect.objectContaining({ account: CHAT, reason: 'user_stopped' }),
    );
    const signals = JSON.stringify(app.server.frames('live_view'));
    expect(signals).toContain('typ relay');
    expect(signals).not.toMatch(/(?<!\.local) \d+ typ host/);
    expect(app.log()).not.toMatch(new RegExp(`\\b${LIVE_PIN}\\b|candidate:|a=fingerprint`));
  });

  test('the viewer works in a zoomed service that is not on screen', LIMIT, async () => {
    const { read } = desk;
    const viewer = await desk.newViewer();
    const { keyboard, mouse } = viewer.page;
    await viewer.enter(MAIL);

    await viewer.click(0.8, 0.7);
    await mouse.wheel(0, 300);
    await soon(() => read(MAIL, 'scrollY')).toBeGreaterThan(0);
    await viewer.click(0.3, 0.1);
    await soon(() => read(MAIL, 'clicks')).toEqual([
      [80, 70],
      [30, 10],
    ]);

    await read(MAIL, 'document.body.append(button = document.createElement("button")), button.focus()');
    await keyboard.type('never');
    await viewer.click(0.3, 0.1);
    await keyboard.type('from afar!');
    await keyboard.press('Backspace');
    await soon(() => read(MAIL, 'field.value')).toBe('from afar');
    for (const key of ['Control+a', 'Control+x']) await keyboard.press(key);
    await soon(viewer.clipboard).toBe('from afar');
    for (const key of ['Control+v', 'Enter', 'Control+v']) await keyboard.press(key);
    await soon(() => read(MAIL, 'field.value')).toBe('from afar\nfrom afar');

    await read(MAIL, 'confirm("Delete all?")');
    await viewer.page.getByText('Delete all?').waitFor();
    await viewer.switchTo('Chat');
    await viewer.sees(CHAT);
  });
});
