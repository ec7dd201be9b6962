/*
 * Runs navigate against a fake page and checks how a load ends, where the keyboard goes and what a
 * call forbids. The fake raises its events from within load, so they are heard only because
 * navigate listens before it loads. Its load promise never settles, which leaves the outcome to
 * the events and the timers.
 */
import { expect, test } from 'vitest';
import type { Page } from '../../../host/api';
import { navigate } from './navigation';

const HOME = 'https://chat.example/';
type Tell = (event: string, facts?: object) => void;

/** A page whose load takes the keyboard, tells what the test says, and never answers. */
function pageThat(onLoad: (tell: Tell) => void) {
  const listeners = new Map<string, (facts?: object) => void>();
  const page = { url: HOME, isDestroyed: false, isFocused: false, load };
  for (const event of ['onLoadFinished', 'onLoadFailed', 'onProcessGone', 'onDestroyed', 'onNavigatedInPage']) {
    // Map.set returns the map, which is truthy, so the expression yields the function that removes
    // the listener, as the real page's methods do.
    const listen = (listener: () => void) => listeners.set(event, listener) && (() => listeners.delete(event));
    Object.assign(page, { [event]: listen });
  }
  function load() {
    page.isFocused = true;
    onLoad((event, facts) => listeners.get(event)?.(facts));
    return new Promise(() => {});
  }
  return { page: page as unknown as Page, listeners };
}

const failure = (code: number, isMainFrame = true) => ({ code, description: 'ERR_X', isMainFrame });
/**
 * The first event that settles the load wins, so a finish after the failure changes nothing. The
 * fragment case ends by its own timer, at half of the 40 ms. A move within the old document is not
 * listened for when another document loads, so that case runs into the timeout.
 */
const loads: Array<[string, string, (tell: Tell) => void, RegExp]> = [
  ['a fragment without any event', '#a', () => {}, /^loaded/],
  ['a replaced load', 'next', (tell) => [tell('onLoadFailed', failure(-3)), tell('onLoadFinished')], /^loaded/],
  ['a broken frame', 'next', (tell) => [tell('onLoadFailed', failure(-2, false)), tell('onLoadFinished')], /^loaded/],
  [
    'a failure',
    'next',
    (tell) => [tell('onLoadFailed', failure(-2)), tell('onLoadFinished')],
    /gagal dimuat \(ERR_X\)/,
  ],
  ['a crash', 'next', (tell) => tell('onProcessGone'), /crash/],
  ['the old document moving', 'next', (tell) => tell('onNavigatedInPage', { isMainFrame: true }), /tidak selesai/],
];
test.each(loads)('%s', async (_name, path, onLoad, outcome) => {
  const { page, listeners } = pageThat(onLoad);
  const loading = navigate(page, HOME + path, { timeoutMs: 40 }, {});
  expect(await loading.then(() => 'loaded', String)).toMatch(outcome);
  // Whatever the outcome, no listener may stay behind on the page.
  expect(listeners.size).toBe(0);
});

test('the keyboard goes back to the page that had it, also after a failure', async () => {
  const { page } = pageThat((tell) => tell('onProcessGone'));
  // Stands for the page that had the keyboard before the load; focusing it takes the focus from
  // the loaded one.
  const users = { focus: () => Object.assign(page, { isFocused: false }) } as unknown as Page;
  await expect(navigate(page, `${HOME}next`, { timeoutMs: 1_000 }, { focusedPage: () => users })).rejects.toThrow();
  expect(page.isFocused).toBe(false);
});

test('a page in which the person talks is not loaded anew, and may still open a chat', async () => {
  let loads = 0;
  const { page } = pageThat((tell) => {
    loads++;
    tell('onLoadFinished');
  });
  const goTo = (path: string) => navigate(page, HOME + path, { timeoutMs: 1_000 }, { isInCall: () => true });
  // Without a fragment this means another document, so it is refused before load is called.
  await expect(goTo('send?phone=628')).rejects.toThrow('panggilan');
  expect(loads).toBe(0);
  await goTo('#chat');
  expect(loads).toBe(1);
});
