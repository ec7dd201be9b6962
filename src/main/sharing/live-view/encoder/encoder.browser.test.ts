/*
 * Runs the encoder page in a real desk rig and checks what a viewer receives: picture size,
 * colours, codec and reports. One rig and one test site serve both tests, while `setup` opens a
 * service page and connects a session with the wanted profile for each. A test sends orders or
 * repaints the left half of the page, then polls, since frames and reports arrive with a delay.
 * The colours show that the picture is live and not a leftover frame.
 */
import assert from 'node:assert/strict';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { type EncoderRig, startEncoderRig } from '../../../../testing/desk/encoder-rig';
import { startSite, type TestSite } from '../../../../testing/fixtures/test-sites';
import { isDrawing } from '../../../../testing/host-contract/desk';

/**
 * One digit each for red, green and blue, so a lime half reads as 010 and the neutral picture as
 * black.
 */
const [RED, GREEN, BLUE, NEUTRAL] = ['100', '010', '001', '000'];
/**
 * Both colour stops lie at 50%, which gives two plain halves with a sharp edge. The left one is
 * red until `--left` is set.
 */
const PAGE = `<body style="background: linear-gradient(90deg, var(--left, red) 50%, blue 50%) fixed">`;
const PREFS = {
  quality: 'tajam',
  fit: 'native',
  maxFps: 30,
  relayCapKbps: 6000,
  fastStart: true,
  statsMs: 1000,
} as const;

let rig: EncoderRig;
let site: TestSite;
beforeAll(async () => {
  [rig, site] = await Promise.all([startEncoderRig(), startSite('service', PAGE)]);
});
// If the start failed, `rig` or `site` is still undefined, hence the optional calls.
afterAll(() => Promise.all([rig?.stop(), site?.stop()]));

async function setup(profile: 'classic' | 'v2') {
  const { page } = await rig.openService(site.url, { width: 1000, height: 700 });
  const session = await rig.connect(profile);
  // Registered before any assertion, so a failing test ends its session too.
  onTestFinished(session.end);
  return {
    page,
    session,
    sid: session.sid,
    send: rig.encoder.send,
    paint: (colour: string) => page.mainFrame!.run(`document.body.style.setProperty('--left', '${colour}')`),
    sees: (size: string, ...colours: string[]) => expect.poll(session.seen).toMatchObject({ size, colours }),
  };
}

test('the classic profile shows a hidden service at its real size, but only against a ticket', async () => {
  const { page, session, sid, send, paint, sees } = await setup('classic');
  send('liveViewEnc:dcSend', { sid, data: 'hello' });
  await expect.poll(() => session.reported('liveViewEnc:dc')).toEqual([{ sid, channel: 'input', data: 'echo hello' }]);
  // The page is refused a capture for an id that was never issued, and not one frame may reach the
  // viewer.
  send('liveViewEnc:capture', { sid, ticketId: 'made-up-ticket' });
  await expect.poll(() => session.reported('liveViewEnc:error')).toEqual([{ sid, code: 'capture_denied' }]);
  assert.equal((await session.seen()).frames, 0);

  session.capture(page);
  await sees('1000x700', RED, BLUE);
  assert.equal(await isDrawing(page), true);
  await paint('lime');
  await sees('1000x700', GREEN, BLUE);

  send('liveViewEnc:neutral', { sid, reason: 'app_locked' });
  await sees('1000x700', NEUTRAL, NEUTRAL);
  // With the neutral picture shown, the service is no longer captured, so it stops drawing.
  await expect.poll(() => isDrawing(page)).toBe(false);

  // The neutral picture used up nothing but the running capture; a new one shows the page as it is
  // now, still lime.
  session.capture(page);
  await sees('1000x700', GREEN, BLUE);
  page.close();
  await sees('1000x700', NEUTRAL, NEUTRAL);
  // Exactly one entry: the neutral step before reported no ended track, only the closing of the
  // page did.
  assert.deepEqual(
    session.reported('liveViewEnc:trackEnded').map(({ cause }) => cause),
    ['ended'],
  );
});

test('the 2.0 profile follows the target, also while the window is minimized or hidden', async () => {
  const { page, session, sid, send, paint, sees } = await setup('v2');
  // The preferences go first, so the capture starts with them.
  send('liveViewEnc:prefs', { sid, ...PREFS, decode: [] });
  session.capture(page, { w: 1000, h: 700, fps: 30 });
  await sees('1000x700', RED, BLUE);
  await expect
    .poll(() => session.reported('liveViewEnc:stats').at(-1))
    .toMatchObject({ codec: 'av1', path: 'relay', relayProto: 'udp', v2: { w: 1000, target: { w: 1000 } } });

  rig.window.minimize();
  await expect.poll(() => rig.window.isMinimized).toBe(true);
  // Painted while the window is minimized: green at the viewer proves that new frames still
  // arrive.
  await paint('lime');
  await sees('1000x700', GREEN, BLUE);
  // Keeps the shape of the page, 10 to 7, so no bars disturb the colours.
  send('liveViewEnc:target', { sid, w: 800, h: 560, fps: 30 });
  await sees('800x560', GREEN, BLUE);
  send('liveViewEnc:neutral', { sid, reason: 'privacy_screen' });
  await sees('800x560', NEUTRAL, NEUTRAL);

  rig.window.show();
  await expect.poll(() => rig.window.isMinimized).toBe(false);
  rig.window.hide();
  // Asks for no size, yet the picture comes at 800x560: the target set earlier outlives the
  // neutral picture.
  session.capture(page);
  await sees('800x560', GREEN, BLUE);
  // This quality drops the target, so the size returns to the real 1000x700 and the codec changes
  // to vp8.
  send('liveViewEnc:prefs', { sid, ...PREFS, quality: 'klasik', decode: [] });
  await paint('red');
  await sees('1000x700', RED, BLUE);
  await expect
    .poll(() => session.reported('liveViewEnc:stats').at(-1))
    .toMatchObject({ codec: 'vp8', v2: { tier: 'classic' } });

  // Ending the session must release the service page as well, which shows when it stops drawing.
  send('liveViewEnc:end', { sid, reason: 'user_stopped' });
  await expect.poll(() => isDrawing(page)).toBe(false);
});
