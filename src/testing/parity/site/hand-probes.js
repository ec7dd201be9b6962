// What a page may do only after a click or a key. The test has the hands: the desktop's own mouse and keyboard.
import { hearFrom, next } from './common.js';

/**
 * The text field covers the whole page, so a click at 640, 400 lands on it.
 */
const field = document.querySelector('textarea');
const askFor = (...words) => fetch('/hands', { method: 'POST', body: JSON.stringify(words) });

/** A click that comes before the window is ready for it is lost. */
async function click() {
  let isClicked = false;
  next(field, 'click').then(() => (isClicked = true));
  // Asks again until the page itself has heard a click, with a pause of 0.3 seconds after each
  // try.
  while (!isClicked) await askFor('mousemove', 640, 400, 'click', 1, 'sleep', 0.3);
}

async function paste() {
  field.value = '';
  // Listens before it asks for the key; the other way round, the input could come before anyone
  // waits for it. The field was emptied, so what it holds now came from the clipboard.
  await Promise.all([next(field, 'input'), askFor('key', 'ctrl+v')]);
  return field.value;
}

/**
 * These run one after another, as they share the field, the focus and the clipboard. `typing`
 * comes first, and its click serves the probes below that make none.
 */
export const handProbes = {
  async typing() {
    await click();
    await Promise.all([next(field, 'input'), askFor('key', 'a')]);
    return [field.value, document.hasFocus(), navigator.userActivation.hasBeenActive];
  },
  'in front': () => [document.visibilityState, outerWidth > 0], // also a tab in the background has no width
  'keyboard layout': async () => (await navigator.keyboard.getLayoutMap()).get('KeyA'),
  'wake lock': async () => (await navigator.wakeLock.request()).type,
  async 'keys of editors'() {
    const heard = [];
    field.onkeydown = (event) => {
      heard.push(event.code);
      // Keeps the browser from acting on `ctrl+s` or `Tab`, which would open a dialog or move the
      // focus away from the field.
      event.preventDefault();
    };
    const keys = 'ctrl+b ctrl+i ctrl+u ctrl+s ctrl+Return shift+Return Tab Escape Up F2 z'.split(' ');
    // `z` is the last key sent, so its release means that the earlier ones have been heard.
    const last = new Promise((done) => field.addEventListener('keyup', ({ key }) => key === 'z' && done()));
    await Promise.all([last, askFor('key', ...keys)]);
    field.onkeydown = null;
    return heard;
  },
  async wheel() {
    // Button 5 is one step of the wheel downwards in X11.
    const [{ deltaY }] = await Promise.all([next(field, 'wheel'), askFor('click', 5)]);
    return deltaY;
  },
  async 'copy button'() {
    await click();
    await navigator.clipboard.writeText('copied');
    return paste();
  },
  async 'copy with formatting'() {
    await click();
    await navigator.clipboard.write([new ClipboardItem({ 'text/plain': 'bold', 'text/html': '<b>bold</b>' })]);
    return paste();
  },
  async 'older copy button'() {
    await click();
    field.value = 'selected';
    field.select();
    return [document.execCommand('copy'), await paste()];
  },
  async 'sound after a click'() {
    await click();
    const context = new AudioContext();
    await context.resume();
    return context.state;
  },
  async 'pointer lock'() {
    await click();
    await field.requestPointerLock();
    document.exitPointerLock();
    return 'locked';
  },
  async 'empty popup that the page writes into'() {
    await click();
    const popup = open('');
    const heard = hearFrom(popup);
    popup.document.write('<script>opener.postMessage(origin, "*")</script>');
    // The popup is closed whether or not its message came.
    return heard.finally(() => popup.close());
  },
  async popup() {
    await click();
    const popup = open('/self', 'sign-in', 'width=400,height=300');
    const described = await hearFrom(popup);
    const place = [popup.name, popup.opener === self];
    popup.close();
    return [described, place, popup.closed];
  },
};
