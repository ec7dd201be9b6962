// Whatever happens to the application, the person can type in another program.
import assert from 'node:assert/strict';
import { createInterface } from 'node:readline';
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, beforeAll, test } from 'vitest';
import { processTree } from '../bench/processes';
import { type Application, startApplication } from '../desk/application';
import { until } from '../desk/private-desktop';
import { startTellingSite, telling } from '../desk/telling-site';

const PAGE = `<!doctype html><title>Chat</title><body style="margin:0">
<textarea id="field" autofocus style="display:block;width:100vw;height:100vh"></textarea><script>
  ${telling(`{ text: field.value, hasKeyboard: field.matches(':focus') }`)}
</script>`;
type Told = { text: string; hasKeyboard: boolean };
const TITLE_BAR = [250, 24];
const WITHIN_MS = 1_000;
const SLOW_ANSWER_MS = 2_500;

let site: Awaited<ReturnType<typeof startTellingSite<Told>>>;
let app: Application;
let answersAfterMs = 0;
beforeAll(async () => {
  site = await startTellingSite<Told>((_, response) => void setTimeout(() => response.end(PAGE), answersAfterMs));
  app = await startApplication({ isAttached: false, services: site.services('chat') });
  const own = await until(() => app.xdotool('getactivewindow').catch(() => ''), 'the window');
  await app.xdotool('windowmove', own, 0, 0);
});
afterAll(async () => {
  await app?.stop();
  await site?.stop();
});

/** Another program with a text field, beside our window. It says what stood there when Enter was pressed. */
async function openOther() {
  const other = app.desktop.start('zenity', ['--entry', '--title=Other'], app.environment);
  const lines = createInterface({ input: other.stdout! });
  const window = await app.findWindow('^Other$');
  await app.xdotool('windowmove', window, 1_290, 300); // nothing of ours lies over it
  return {
    /** The person clicks there and types at once. */
    async type(word: string) {
      const said = new Promise<string>((resolve) => lines.once('line', resolve));
      await app.xdotool('mousemove', '--window', window, 60, 60, 'click', 1, 'sleep', 0.2);
      await app.xdotool('type', '--delay', 20, word);
      await app.xdotool('key', 'Return');
      const typedAt = Date.now();
      const text = await Promise.race([said, pause(5_000, 'nothing came')]);
      return { text, afterMs: Date.now() - typedAt };
    },
  };
}

async function enterPage() {
  await until(async () => {
    await app.xdotool('mousemove', 700, 500, 'click', 1, 'sleep', 0.3);
    return site.told.get('chat')?.hasKeyboard;
  }, 'the cursor in the page');
}

const signalAll = (signal: NodeJS.Signals) => {
  for (const id of processTree(app.processId())) process.kill(id, signal);
};
const typeInPage = (key: string) => app.xdotool('key', key, 'type', 'xy');
const troubles: Record<string, [begin: () => Promise<unknown>, end: () => unknown]> = {
  'the core stands still': [
    () => {
      process.kill(app.processId(), 'SIGSTOP');
      return typeInPage('Return');
    },
    () => process.kill(app.processId(), 'SIGCONT'),
  ],
  'the whole application stands still': [
    () => {
      signalAll('SIGSTOP');
      return typeInPage('ctrl+b');
    },
    () => signalAll('SIGCONT'),
  ],
  'the core is killed while letters wait': [
    async () => {
      answersAfterMs = SLOW_ANSWER_MS;
      await typeInPage('ctrl+r');
      process.kill(app.processId(), 'SIGKILL');
    },
    () => {
      answersAfterMs = 0;
      return app.start();
    },
  ],
};
for (const [trouble, [begin, end]] of Object.entries(troubles)) {
  test(`another program has keyboard and mouse when ${trouble}`, async () => {
    await enterPage();
    const other = await openOther();
    await enterPage();
    try {
      await begin();
      await app.xdotool('mousemove', ...TITLE_BAR, 'click', 3);
      const { text, afterMs } = await other.type('other');
      assert.equal(text, 'other');
      assert.ok(afterMs < WITHIN_MS, `after ${afterMs} ms`);
    } finally {
      await end();
    }
  }, 60_000);
}

test('letters that wait for a slow page do not follow the person into another program', async () => {
  await enterPage();
  const other = await openOther();
  await enterPage();
  answersAfterMs = SLOW_ANSWER_MS;
  await app.xdotool('key', 'ctrl+r', 'sleep', 0.3, 'type', 'xy');
  assert.equal((await other.type('other')).text, 'other');
  answersAfterMs = 0;
}, 60_000);
