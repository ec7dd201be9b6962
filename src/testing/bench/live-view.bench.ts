// Measures how many of the pictures that are cast from a moving page a viewer decodes, and at which size.
import { type EncoderRig, startEncoderRig } from '../desk/encoder-rig';
import { startSite } from '../fixtures/test-sites';
import type { Figure } from './figure';

const WARM_MS = 5_000;
const MEASURED_MS = 10_000;
/**
 * The page scrolls two pixels with each animation frame, so each picture differs from the last. At
 * 60 frames a second, 15 seconds use up 1,800 pixels of about 90,000 (3,000 lines of 30 pixels),
 * so the movement does not stop at the end of the page during a measurement.
 */
const SCROLLING_CHAT = `<body style="font: 15px/2 sans-serif; background: white"><script>
  for (let line = 0; line < 3000; line++) document.body.append('Message ' + line + ': shall we meet tomorrow?', document.createElement('br'));
  const next = () => requestAnimationFrame(() => next(scrollBy(0, 2)));
  next();
</script>`;
/** Each picture that reaches the encoder page is decoded once. */
const COUNT_PICTURES = `{
  globalThis.decode ??= createImageBitmap.bind(globalThis);
  globalThis.pictures = 0;
  globalThis.createImageBitmap = (source) => (pictures++, decode(source));
} 0`;

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

async function measureProfile(rig: EncoderRig, address: string, profile: 'classic' | 'v2'): Promise<Figure[]> {
  const { page } = await rig.openService(address, { width: 1280, height: 800 });
  const { sid, capture, seen, end } = await rig.connect(profile);
  const prefs = {
    quality: 'auto',
    fit: 'native',
    maxFps: 60,
    relayCapKbps: 6_000,
    fastStart: true,
    statsMs: 2_000,
  } as const;
  rig.encoder.send('liveViewEnc:prefs', { sid, ...prefs, decode: [] });
  capture(page, { w: 1280, h: 800, fps: 60 });
  // Lets the stream get going first; what is decoded in this time is taken off again through
  // `before`.
  await pause(WARM_MS);
  const encoderFrame = rig.host.app.pages().find(({ settings }) => settings.firstScript === 'encoder')!.mainFrame!;
  // Both counts start at the same moment, the viewer's by a first reading and the encoder page's
  // by a reset to 0. `??=` in the script keeps the real decoder when it runs again in the same
  // page, so a picture is not counted twice.
  const [before] = await Promise.all([seen(), encoderFrame.run(COUNT_PICTURES)]);
  await pause(MEASURED_MS);
  const [after, pictures] = await Promise.all([seen(), encoderFrame.run('pictures')]);
  await end();
  page.close();
  // Turns both counts into a rate: 450 frames in the 10,000 ms are 45 a second.
  const [ours, cast] = [after.frames - before.frames, Number(pictures)].map((count) => (count * 1_000) / MEASURED_MS);
  return [
    {
      name: `frames decoded, ${profile} profile, ${after.size}`,
      unit: 'a second',
      ours: ours!,
      browsers: cast,
      besideName: 'cast',
      aim: '0.8 times',
    },
  ];
}

export async function measure(): Promise<Figure[]> {
  const [rig, site] = await Promise.all([startEncoderRig(), startSite('chat', SCROLLING_CHAT)]);
  try {
    // The second profile starts only when the first has ended, so the two do not compete for the
    // processor.
    return [...(await measureProfile(rig, site.url, 'classic')), ...(await measureProfile(rig, site.url, 'v2'))];
  } finally {
    await Promise.all([rig.stop(), site.stop()]);
  }
}
