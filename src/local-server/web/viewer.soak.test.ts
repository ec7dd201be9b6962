// The viewer's page in a real browser, over the real hub and relay, with a computer that the test plays.
import type { Browser } from 'playwright-core';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { parseViewerMessage } from '../../shared/sharing/live-view-viewer-message';
import { findAccessProblems } from '../../testing/desk/accessibility';
import { type LiveViewer, launchViewerBrowser, openViewer } from '../../testing/desk/live-viewer';
import { inOwnNetwork } from '../../testing/desk/own-network';
import { type PlayedComputer, playComputer } from '../../testing/desk/played-computer';
import type { Wire } from '../../testing/fixtures/scripted-desktop';
import { startTestServer, type TestServer } from '../../testing/fixtures/test-server';

const PIN = '48291637';
const MARKUP = '<b>bold</b>';

inOwnNetwork(import.meta.filename, () => {
  let browser: Browser;
  let rig: TestServer;
  let computer: PlayedComputer;
  let viewer: LiveViewer;
  beforeAll(async () => {
    browser = await launchViewerBrowser();
  });
  afterAll(() => browser.close());
  beforeEach(async () => {
    rig = await startTestServer();
    computer = await playComputer(browser, rig.server, rig.account().id);
    viewer = await openViewer(browser, rig.server);
    viewer.page.on('pageerror', (error) => rig.faults.push(error));
  });
  afterEach(async () => {
    await Promise.all([viewer.page.close(), computer.close()]);
    await rig.stop();
    expect(rig.faults).toEqual([]);
  });

  const sees = (text: string) => viewer.page.getByText(text).first().waitFor();
  const press = (name: string) => viewer.page.getByRole('button', { name, exact: true }).click();
  /** As the application reads them; one that it would refuse fails the test. */
  const heard = (...kinds: string[]): Wire[] =>
    computer.heard
      .map(({ channel, data }) => parseViewerMessage(channel, data))
      .map((read) => (read.ok ? read.msg : expect.unreachable(read.reason)))
      .filter(({ t }) => kinds.includes(t));

  async function check(name: string) {
    for (const colorScheme of ['dark', 'light'] as const) {
      await viewer.page.emulateMedia({ colorScheme });
      await expect.poll(() => findAccessProblems(viewer.page, ['body']), { message: name }).toEqual([]);
      const folder = process.env['HV_PICTURES'];
      if (folder) await viewer.page.screenshot({ path: `${folder}/${name}-${colorScheme}.png` });
    }
  }

  async function getIn() {
    await viewer.watch('WhatsApp');
    await viewer.givePin(PIN);
    await computer.say({ t: 'auth_ok', v: 2, features: ['prefs'] });
    await computer.sayStatus();
    await viewer.inControl();
  }

  test('from the reason why not, through code and PIN, to the picture and a restart', async () => {
    await computer.report({ pin_locked_until: '2099-03-04T12:00:00Z' });
    await sees('The PIN is locked until Mar');
    await computer.report();
    await viewer.watch('WhatsApp');
    expect(await viewer.code()).toBe(computer.code());
    await viewer.givePin('111111');
    await computer.say({ t: 'auth_failed', attempts_left: 4 });
    await sees('Attempts left: 4');
    await check('pin');
    await viewer.givePin(PIN);
    await computer.say({ t: 'auth_ok', v: 2, features: ['prefs'] });
    await expect
      .poll(() => heard('pin', 'viewport', 'prefs', 'visibility').map(({ t, pin }) => pin ?? t))
      .toEqual(['111111', PIN, 'viewport', 'prefs', 'visibility']);
    await expect.poll(() => viewer.seen(0.25, 0.5)).toMatchObject({ colour: '100' });

    for (const reason of ['authorized', 'failed']) computer.toHub({ op: 'restart_request', reason });
    const offers = () => computer.frames.filter(({ op }) => op === 'offer');
    await expect.poll(() => offers().map(({ restart }) => restart)).toEqual([false, true, true]);
    const { frames } = await viewer.seen();
    await expect.poll(async () => (await viewer.seen()).frames).toBeGreaterThan(frames + 3);
    const numbers = computer.frames.flatMap(({ seq }) => seq ?? []);
    expect(numbers).toEqual(numbers.map((_, index) => index + 1));
    expect(JSON.stringify(computer.frames)).not.toContain(PIN);

    await viewer.end();
    await expect.poll(() => computer.frames.at(-1)).toMatchObject({ op: 'end', reason: 'ended_from_web' });
    await check('ended');
    await press('Back');
    await sees('Past sessions');
    await check('choice');
  });

  test('pointer, keys, composed text and the clipboard arrive as the computer expects them', async () => {
    await getIn();
    const { mouse, keyboard } = viewer.page;
    await computer.sayStatus({ view: { w: 800, h: 600 }, input: 'paused', input_reason: 'ai_busy' }); // bars appear
    await sees('the assistant is working');
    await check('paused');
    await viewer.page.mouse.click(...(await viewer.pointAt(0.5, 0.5)));
    await viewer.page.keyboard.press('b');
    await computer.sayStatus({ view: { w: 800, h: 600 }, input_reason: 'awaits_click' });
    await sees('Your turn');
    await check('turn');
    await computer.sayStatus({ view: { w: 800, h: 600 } });
    await viewer.click(0.5, -0.1);
    await viewer.click(0.25, 0.75);
    await mouse.wheel(0, 120);
    const place = { x: expect.closeTo(0.25), y: expect.closeTo(0.75) };
    await expect.poll(() => heard('w')).toMatchObject([{ ...place, dy: 120 }]);
    const buttons = () => heard('m').filter(({ a }) => a !== 'move');
    await expect.poll(buttons).toMatchObject(['down', 'up'].map((a) => ({ a, b: 'left', ...place })));

    await keyboard.press('a');
    const input = await viewer.page.context().newCDPSession(viewer.page);
    await input.send('Input.imeSetComposition', { text: 'ni', selectionStart: 2, selectionEnd: 2 });
    await keyboard.insertText('你');
    for (const key of ['Enter', 'Control+x']) await keyboard.press(key);
    await computer.say({ t: 'copy_result', s: 'cut over there' });
    await expect.poll(viewer.clipboard).toBe('cut over there');
    await keyboard.press('Control+v');
    await expect
      .poll(() => heard('text', 'k', 'cmd').map(({ n, s, key, a }) => [n, s, key, a].filter(Boolean).join(' ')))
      .toEqual(['a', '你', 'Enter down', 'Enter up', 'cut', 'paste cut over there']);
  });

  test('what lies under a finger goes along with it, and a tap is a click', async () => {
    await getIn();
    await computer.sayStatus({ view: { w: 800, h: 600 } });
    await viewer.inControl();
    const input = await viewer.page.context().newCDPSession(viewer.page);
    await input.send('Emulation.setTouchEmulationEnabled', { enabled: true, maxTouchPoints: 2 });
    async function touch(type: 'touchStart' | 'touchMove' | 'touchEnd', ...places: Array<[number, number]>) {
      const points = await Promise.all(places.map(([x, y]) => viewer.pointAt(x, y)));
      await input.send('Input.dispatchTouchEvent', { type, touchPoints: points.map(([x, y], id) => ({ x, y, id })) });
    }

    await touch('touchStart', [0.25, 0.75]);
    for (const y of [0.7, 0.5, 0.25]) await touch('touchMove', [0.25 + (0.75 - y) / 2, y]);
    await touch('touchEnd');
    const sumOf = (side: 'dx' | 'dy') => heard('w').reduce((sum, wheel) => sum + Number(wheel[side]), 0);
    await expect.poll(() => Math.round(sumOf('dy'))).toBe(300);
    expect(Math.round(sumOf('dx'))).toBe(-200);
    for (const wheel of heard('w')) expect(wheel).toMatchObject({ x: expect.closeTo(0.25), y: expect.closeTo(0.75) });
    expect(heard('m')).toEqual([]);

    await touch('touchStart', [0.5, 0.5]);
    await touch('touchEnd');
    await expect.poll(() => heard('m').flatMap(({ a }) => (a === 'move' ? [] : a))).toEqual(['down', 'up']);
  });

  test('tabs, looks, notices, addresses, the idle warning and diagnostics', async () => {
    await getIn();
    const { page } = viewer;
    const tab = (account: string, name: string) => ({ account, service: 'whatsapp', name, mode: 'control' });
    await computer.say({ t: 'services', items: [tab('one', 'WhatsApp'), tab('two', MARKUP)] });
    await viewer.switchTo(MARKUP);
    await page.getByLabel('Quality').selectOption('hemat');
    await page.getByRole('radio', { name: 'Real size' }).click();
    await page.getByLabel('Zoom').selectOption('1.5');
    await expect.poll(() => heard('prefs').at(-1)).toMatchObject({ quality: 'hemat', fit: 'native', zoom: 1.5 });
    expect(await page.locator('video').boundingBox()).toMatchObject({ width: 1_200, height: 600 });

    const notice = { t: 'notice', kind: 'dialog_dismissed', detail: MARKUP };
    await Promise.all([sees('(2×)'), computer.say(notice), computer.say(notice)]);
    await computer.say({ t: 'open_url', id: 'bad', url: 'javascript:alert(1)', kind: 'popup' });
    await computer.say({ t: 'open_url', id: 'good', url: `${rig.origin}/daftar`, kind: 'popup' });
    await computer.say({ t: 'idle_warning', seconds: 60 });
    await sees('Still there?');
    await check('watching');
    await page.getByRole('button', { name: 'Keep watching' }).press('Enter');
    expect(page.context().pages()).toHaveLength(1);
    const [opened] = await Promise.all([page.context().waitForEvent('page'), page.getByText('Open here').click()]);
    await opened.waitForURL('**/daftar');
    await opened.close();
    await expect
      .poll(() => heard('switch', 'alive', 'open_ack'))
      .toEqual([{ t: 'switch', account: 'two' }, { t: 'alive' }, { t: 'open_ack', id: 'good' }]);

    const stats = { fps: 24.5, kbps: 900, codec: 'vp9', path: 'relay', relay_proto: 'udp', rtt_ms: 3 };
    await computer.say({ t: 'stats', ...stats, limitation: 'none' });
    await press('Copy diagnostics');
    await expect.poll(viewer.clipboard).toContain('"fps": 24.5');
  });

  test('another code, or another fingerprint, ends the session', async () => {
    await getIn();
    await computer.sayStatus({ sas: computer.code() === '000000' ? '000001' : '000000' });
    expect(await viewer.endReason()).toBe('code_mismatch');
    await expect.poll(() => computer.frames.at(-1)).toMatchObject({ op: 'end' });

    await getIn();
    computer.forgeAnswers((sdp) => sdp.replace(/sha-256 \S+/g, `sha-256 AB${':AB'.repeat(31)}`));
    computer.toHub({ op: 'restart_request', reason: 'failed' });
    expect(await viewer.endReason()).toBe('code_mismatch');
  });
});
