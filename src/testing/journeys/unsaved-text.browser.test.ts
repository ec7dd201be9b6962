// A page that has not saved what was typed is left only when the person says so. Nothing is attached to the browser.
import assert from 'node:assert/strict';
import { PNG } from 'pngjs';
import { onTestFinished, test } from 'vitest';
import { startApplication } from '../desk/application';
import { until } from '../desk/private-desktop';
import { startTellingSite, telling } from '../desk/telling-site';

/**
 * Every address gets this same page, so '/next' has a field too. It objects to being left only
 * while the field holds text; an empty page goes without a question. `autocomplete="off"` keeps
 * the browser from filling the old text in again after Reload or Back, which would look like a
 * draft that was never given up.
 */
const PAGE = `<!doctype html><title>Chat</title><body style="margin:0">
<textarea id="field" autofocus autocomplete="off" style="display:block;width:600px;height:300px"></textarea>
<a href="/next" style="display:block;width:600px;height:300px;background:#eee">Next</a><script>
  ${telling('{ text: field.value, hasKeyboard: field.matches(":focus") }')}
  onbeforeunload = (event) => field.value && event.preventDefault();
</script>`;
type Told = { text: string; hasKeyboard: boolean };

const WAIT_MS = 45_000; // a busy computer takes its time for the first page
// Places in a window of the first size.
const FIELD = [300, 200] as const;
const LINK = [300, 500] as const;
const BACK = [197, 66] as const;
const RELOAD = [257, 66] as const;
const HOME = [287, 66] as const;
/**
 * To the right of the field and the link, which are 600 pixels wide: here is nothing but white
 * page, so a darker pixel can come from the question alone.
 */
const BESIDE = [1_000, 700] as const;
/** Less red than this has a white page only behind a question. */
const DIMMED = 200;
const SESSION_END_MS = 10_000;
/**
 * The question gets a second before its keys. Tab and Return then choose to leave, where Escape
 * stays.
 */
const LEAVE = ['sleep', 1, 'key', 'Tab', 'key', 'Return'];

test('a link, Back, Reload, Home and Quit ask before they take unsaved text away; the end of the session does not wait', async () => {
  const site = await startTellingSite<Told>((_, response) => response.end(PAGE));
  onTestFinished(site.stop);
  const { told, sees } = site;
  const app = await startApplication({ isAttached: false, services: site.services('chat') });
  onTestFinished(app.stop);
  // The command fails as long as no window is active; the empty answer makes the wait go on.
  const window = await until(() => app.xdotool('getactivewindow').catch(() => ''), 'the window', WAIT_MS);
  const click = ([x, y]: readonly [number, number]) =>
    app.xdotool('mousemove', '--window', window, x, y, 'click', 1, 'sleep', 0.3);

  // Nothing is attached that could be asked for the question, so a picture of the screen has to
  // tell.
  const isAsked = async () => {
    const { data, width } = PNG.sync.read(await app.picture());
    // A decoded PNG has four bytes for each pixel, row after row, red first. In a picture 1280
    // wide, this pixel's red is at 4 * (700 * 1280 + 1000) = 3588000.
    return data[4 * (BESIDE[1] * width + BESIDE[0])]! < DIMMED;
  };

  // Page, command, and the page that comes after it. Each step starts where the one before has
  // ended, so the order cannot be changed freely.
  const steps = [
    ['chat', LINK, 'next'],
    ['next', BACK, 'chat'],
    ['chat', RELOAD, 'chat'],
    ['chat', HOME, 'chat'],
  ] as const;
  /** Answers with the question open for the second time. */
  async function writeAndLeave(page: string, name: string, leave: () => Promise<unknown>) {
    // Clicks again until the page itself says that its field has the focus; typing sooner could
    // lose letters.
    await until(() => click(FIELD).then(() => told.get(page)?.hasKeyboard), `the keyboard of ${page}`, WAIT_MS);
    await app.xdotool('type', '--delay', 80, 'draft');
    await sees(page, { text: 'draft' });
    await leave();
    await until(isAsked, `the question after ${name}`, WAIT_MS);
    await app.xdotool('key', 'Escape');
    await until(async () => !(await isAsked()), 'its end', WAIT_MS);
    // Staying must not cost the text. The second attempt then shows that one refusal does not
    // silence the question.
    await sees(page, { text: 'draft' });
    await leave();
    await until(isAsked, `the second question after ${name}`, WAIT_MS);
  }

  for (const [page, command, next] of steps) {
    await writeAndLeave(page, `a click at ${command}`, () => click(command));
    // Forgets what this page told earlier, so that the empty text awaited below is news from after
    // the leaving.
    told.delete(next);
    await app.xdotool(...LEAVE);
    await sees(next, { text: '' });
  }

  await writeAndLeave('chat', 'Ctrl+Q', () => app.xdotool('key', 'ctrl+q'));
  const since = Date.now();
  // The question of Ctrl+Q is still open and unanswered here; the application has to end all the
  // same, with exit code 0.
  assert.equal(await app.quit(), 0);
  assert.ok(Date.now() - since < SESSION_END_MS, 'a desktop that ends does not wait for an answer');
});
