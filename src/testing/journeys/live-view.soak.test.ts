// The longer roads of live view: a window that nobody sees, every quality, and how fast a lock takes the picture away.
import { afterAll, afterEach, beforeAll, expect, onTestFinished, test } from 'vitest';
import { LIVE_VIEW_QUALITY_MODES, LIVE_VIEW_V2_QUALITIES } from '../../shared/sharing/live-view-vocabulary';
import { median } from '../bench/figure';
import { inOwnNetwork } from '../desk/own-network';
import { until } from '../desk/private-desktop';
import { watchScreen } from '../desk/watch-screen';
import {
  CHAT,
  COLOURS,
  LOCK_PIN,
  MAIL,
  soon,
  startWatchedApplication,
  type WatchedApplication,
} from '../desk/watched-application';

const LIMIT = { timeout: 240_000 };

inOwnNetwork(import.meta.filename, () => {
  let desk: WatchedApplication;
  beforeAll(async () => {
    desk = await startWatchedApplication({ settings: { privacyScreen: { enabled: true } } });
  }, LIMIT.timeout);
  afterEach(() => desk.endSession(), LIMIT.timeout);
  afterAll(() => desk?.stop());

  /** Mail's page takes another colour, and then its own again. */
  async function followsChange(viewer: Awaited<ReturnType<WatchedApplication['newViewer']>>) {
    await desk.read(MAIL, 'document.body.style.background = "#f0f"');
    await viewer.sees(CHAT);
    await desk.read(MAIL, 'document.body.style.background = ""');
    await viewer.sees(MAIL);
  }

  test('the viewer and the person type at once, each in their own page', LIMIT, async () => {
    const { app, read } = desk;
    const viewer = await desk.newViewer();
    await viewer.enter(MAIL);
    await desk.beginTyping();
    for (let round = 1; round <= 4; round++) {
      await viewer.click(0.8, 0.7);
      await viewer.click(0.9, 0.2);
      await Promise.all([
        viewer.page.keyboard.type('FROM AFAR', { delay: 60 }),
        app.xdotool('type', '--delay', 60, 'right here'),
      ]);
      const fields = () => Promise.all([MAIL, CHAT].map((id) => read(id, 'field.value')));
      await soon(fields).toEqual(['FROM AFAR'.repeat(round), 'right here'.repeat(round)]);
    }
  });

  test('the lock takes its PIN from the person, while the viewer goes on typing', LIMIT, async () => {
    const { app, invoke, read } = desk;
    await invoke('liveView:setOptions', { allowWhileLocked: true }, LOCK_PIN);
    const viewer = await desk.newViewer();
    await viewer.enter(MAIL);
    await read(MAIL, 'field.value = ""');
    await desk.beginTyping();
    await viewer.click(0.3, 0.1);
    await invoke('lock:lockNow');
    await app.ui.getByTestId('liveview-banner').waitFor();
    await Promise.all([
      viewer.page.keyboard.type('FROM AFAR', { delay: 60 }),
      app.xdotool('type', '--delay', 150, LOCK_PIN),
    ]);
    await soon(() => invoke('lock:status')).toMatchObject({ locked: false });
    await soon(() => read(MAIL, 'field.value')).toBe('FROM AFAR');
    expect(await read(CHAT, 'field.value')).toBe('');
    await invoke('liveView:setOptions', { allowWhileLocked: false });
  });

  test('switching between services stays as quick while a viewer watches', LIMIT, async () => {
    const { app, invoke } = desk;
    for (const id of [MAIL, CHAT]) await invoke('services:activate', id);
    const screen = await watchScreen(app.environment);
    onTestFinished(screen.stop);
    async function timeSwitches() {
      const tookMs: number[] = [];
      for (let round = 0; round < 9; round++) {
        for (const { key, colour } of [
          { key: 'ctrl+2', colour: 0x00ff00 },
          { key: 'ctrl+1', colour: 0xff00ff },
        ]) {
          await app.xdotool('sleep', 0.4);
          const from = performance.now();
          const pressed = app.xdotool('key', '--delay', 0, key);
          const isShown = async () => (await screen.count(colour, { x: 800, y: 600, width: 1, height: 1 })) === 1;
          while (!(await isShown()) && performance.now() - from < 10_000);
          tookMs.push(performance.now() - from);
          await pressed;
        }
      }
      return median(tookMs);
    }
    const alone = await timeSwitches();
    const viewer = await desk.newViewer();
    await viewer.enter(CHAT);
    const watched = await timeSwitches();
    console.log(`a switch takes ${Math.round(alone)} ms, beside a viewer ${Math.round(watched)} ms`);
    expect(watched).toBeLessThan(2 * alone);
  });

  test('a lock and the privacy screen take the picture away within a second', LIMIT, async () => {
    const viewer = await desk.newViewer();
    await viewer.enter(CHAT);
    const covers = [
      { on: 'lock:lockNow', off: ['lock:unlock', LOCK_PIN] },
      { on: 'privacyScreen:enter', off: ['privacyScreen:exit', null] },
    ];
    const tookMs: number[] = [];
    for (const { on, off } of [...covers, ...covers, ...covers]) {
      const from = performance.now();
      await desk.invoke(on);
      await until(async () => (await viewer.seen(0.05, 0.9)).colour === COLOURS.neutral, 'the neutral screen');
      tookMs.push(Math.round(performance.now() - from));
      await desk.invoke(...off);
      await viewer.sees(CHAT);
    }
    console.log(`neutral after ${tookMs.join(', ')} ms`);
    expect(Math.max(...tookMs)).toBeLessThan(1_000);
  });

  test.each([
    { compat: false, qualities: LIVE_VIEW_V2_QUALITIES },
    { compat: true, qualities: LIVE_VIEW_QUALITY_MODES },
  ])('every quality shows the page, with compatibility $compat', LIMIT, async ({ compat, qualities }) => {
    await desk.invoke('liveView:setOptions', { compat });
    const viewer = await desk.newViewer();
    await viewer.enter(MAIL);
    for (const quality of qualities) {
      await viewer.page.getByLabel('Quality').selectOption(quality);
      await followsChange(viewer);
      const { codec, capture, pair } = (await desk.session())!;
      console.log(quality, codec, pair, capture);
    }
    await desk.invoke('liveView:setOptions', { compat: false });
  });

  test.each(['window:minimize', 'window:close'])('picture and input go on after %s', LIMIT, async (request) => {
    await desk.invoke(request);
    await soon(() => desk.invoke('window:isSeen')).toBe(false);
    const viewer = await desk.newViewer();
    await viewer.enter(MAIL);
    await followsChange(viewer);
    await desk.read(MAIL, 'field.value = ""; clicks = []');
    await viewer.click(0.3, 0.1);
    await viewer.page.keyboard.type('unseen!');
    await viewer.page.keyboard.press('Backspace');
    await soon(() => desk.read(MAIL, '[field.value, clicks]')).toEqual(['unseen', [[30, 10]]]);
    await viewer.switchTo('Chat');
    await viewer.sees(CHAT);
    expect(await desk.invoke('window:isSeen')).toBe(false);
    await desk.app.launch().ended; // a second start brings the window back
    await soon(() => desk.invoke('window:isSeen')).toBe(true);
  });
});
