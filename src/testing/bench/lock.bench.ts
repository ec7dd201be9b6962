// Measures how soon a lock takes a service off the real screen, and what an unlock costs beyond its key derivation.
import { createSecretRecord, verifySecret } from '../../main/privacy/lock/secret-record';
import { CHAT, COLORS, KEY_PAUSE_MS, MAIL, PIN, startLockableApplication } from '../desk/lockable-application';
import { invoke } from '../desk/two-applications';
import { type Figure, median } from './figure';

const RUNS = 9;
/**
 * A single pixel, so `count` answers 1 when the colour is there and 0 when it is not.
 */
const MIDDLE = { x: 800, y: 600, width: 1, height: 1 };

async function timed(work: () => Promise<unknown>) {
  const startMs = performance.now();
  await work();
  return performance.now() - startMs;
}

export async function measure(): Promise<Figure[]> {
  // The application has a PIN but starts unlocked, so the services can be opened before the first
  // lock.
  const desk = await startLockableApplication({ hasPin: true, settings: { lock: { lockOnStart: false } } });
  const { app, screen } = desk;
  // Made from the same PIN, so that the key derivation can be timed here without the application
  // around it.
  const record = await createSecretRecord('pin', PIN);
  const times = { lock: [] as number[], switch: [] as number[], unlock: [] as number[], scrypt: [] as number[] };
  const settle = () => app.xdotool('sleep', 0.6);
  // Starts the key press without waiting for it and watches the screen meanwhile, since the change
  // may show before `xdotool` ends. The press is awaited at the end so that it cannot run into the
  // next one. After ten seconds without the wanted count it gives up rather than wait forever.
  async function pressUntil(key: string, color: number, count: number) {
    const pressed = app.xdotool('key', '--delay', KEY_PAUSE_MS, key);
    const limitMs = performance.now() + 10_000;
    while ((await screen.count(color, MIDDLE)) !== count)
      if (performance.now() > limitMs) throw new Error(`${key} did nothing`);
    await pressed;
  }
  try {
    // Opens both services beforehand, so that no switch includes loading a page. Chat comes last
    // and is in front when the runs begin.
    for (const [id, name] of [
      [MAIL, 'mail'],
      [CHAT, 'chat'],
    ] as const) {
      await invoke(app, 'services:activate', id);
      await desk.shows(name);
    }
    // Each run begins and ends with chat in front: to mail (timed), back to chat, lock (timed),
    // unlock (timed). The order matters, since the switch waits for mail's colour to appear and
    // the lock for chat's to go.
    for (let run = 0; run < RUNS; run++) {
      await settle();
      times.switch.push(await timed(() => pressUntil('ctrl+2', COLORS.mail, 1)));
      await settle();
      await pressUntil('ctrl+1', COLORS.chat, 1);
      await settle();
      // A count of 0 means that chat's colour has left the pixel, whatever is drawn there instead.
      times.lock.push(await timed(() => pressUntil('ctrl+shift+l', COLORS.chat, 0)));
      await settle();
      times.scrypt.push(await timed(() => verifySecret(PIN, record)));
      // The clock runs inside the page, so the way of `evaluate` there and back is not part of the
      // figure.
      const unlock = `(async () => { const at = performance.now(); await hv.invoke('lock:unlock', '${PIN}'); return performance.now() - at })()`;
      times.unlock.push(Number(await app.ui.evaluate(unlock)));
      // The unlock may be answered before chat is drawn again, and the next run needs it on the
      // screen.
      await desk.shows('chat');
    }
  } finally {
    await desk.stop();
  }
  return [
    {
      name: 'from the lock key to no service pixel',
      unit: 'ms',
      ours: median(times.lock),
      browsers: median(times.switch),
      besideName: 'switch',
      aim: 'at most 2 times',
    },
    {
      name: 'an unlock, asked and answered in the page',
      unit: 'ms',
      ours: median(times.unlock),
      browsers: median(times.scrypt),
      besideName: 'scrypt',
      aim: 'at most 1.5 times',
    },
  ];
}
