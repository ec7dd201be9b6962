// Measures how soon the privacy screen's key takes a service off the real screen.
import { CHAT, COLORS, KEY_PAUSE_MS, MAIL, startLockableApplication } from '../desk/lockable-application';
import { invoke } from '../desk/two-applications';
import { type Figure, median } from './figure';

const RUNS = 11;
const MIDDLE = { x: 800, y: 600, width: 1, height: 1 };

export async function measure(): Promise<Figure[]> {
  const desk = await startLockableApplication({ settings: { privacyScreen: { enabled: true } } });
  const { app, screen } = desk;
  const hides: number[] = [];
  const switches: number[] = [];

  // Presses a key and answers how long it takes until the pixel has, or no longer has, the colour.
  // The pause before it lets the previous change finish and is not timed.
  async function timeKey(key: string, color: number, count: number) {
    await app.xdotool('sleep', 0.6);
    const startMs = performance.now();
    const pressed = app.xdotool('key', '--delay', KEY_PAUSE_MS, key);
    while ((await screen.count(color, MIDDLE)) !== count) {
      if (performance.now() - startMs > 10_000) throw new Error(`${key} did nothing`);
    }
    // Taken as soon as the screen has changed, before the wait for `xdotool` to end, so the rest
    // of the key press does not count.
    const tookMs = performance.now() - startMs;
    await pressed;
    return tookMs;
  }

  try {
    // Both services are shown once before the runs, so that a switch does not include loading.
    // Chat is left in front.
    await invoke(app, 'services:activate', MAIL);
    await desk.shows('mail');
    await invoke(app, 'services:activate', CHAT);
    await desk.shows('chat');
    // A run goes from chat to mail, back to chat, behind the privacy screen and out again. The
    // last press is needed: without it the next run would begin with the screen still hidden.
    for (let run = 0; run < RUNS; run++) {
      switches.push(await timeKey('ctrl+2', COLORS.mail, 1));
      await timeKey('ctrl+1', COLORS.chat, 1);
      hides.push(await timeKey('ctrl+grave', COLORS.chat, 0));
      await timeKey('ctrl+grave', COLORS.chat, 1);
    }
  } finally {
    await desk.stop();
  }
  // Both figures stand beside the same median switch, although the second is a single measurement:
  // the first hide, which is also one of the 11 in the median.
  const beside = { unit: 'ms', browsers: median(switches), besideName: 'switch' };
  return [
    { name: 'from the privacy key to no service pixel', ours: median(hides), ...beside, aim: 'at most 2 times' },
    { name: 'the same for the first time', ours: hides[0]!, ...beside },
  ];
}
