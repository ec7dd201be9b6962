// The same as typing.browser.test.ts again and again, at the speeds of two people, also on a slow computer.
import assert from 'node:assert/strict';
import { setTimeout as pause } from 'node:timers/promises';
import { onTestFinished, test } from 'vitest';
import { until } from '../desk/private-desktop';
import { slowDown } from '../desk/slow-processes';
import { AT, startTypingPerson } from './typing-person';
import { SITUATIONS, trySituation } from './typing-situations';
import { letViewerWork } from './typing-viewer';

/**
 * With two speeds, this makes ten tries of every situation on each computer.
 */
const ROUNDS = 5;
/**
 * The order counts: the place in this list is the number in the shortcut, so 'chat' is ctrl+1 and
 * 'music' ctrl+7.
 */
const PAGES = ['chat', 'mail', 'news', 'notes', 'tasks', 'maps', 'music'];
const WORD = 'kopisusu';
const CLICKS = 80;
/** Sooner, the next click would be a double one, which selects the word. */
const NEXT_CLICK_MS = 600;
/** Some of the services have loaded by then, unseen. */
const AFTER_START_MS = 6_000;

for (const computer of ['quick', 'slow']) {
  test(`every letter stands where the cursor was seen, on a ${computer} computer`, async () => {
    const person = await startTypingPerson();
    onTestFinished(person.stop);
    // `slowDown` acts at once and answers the function that undoes it, which is what runs when the
    // test is over.
    if (computer === 'slow') onTestFinished(slowDown(person.app.processId()));
    const wrong: string[] = [];
    // One situation after the other: the popup of the last ones stays and would cover the page.
    for (const situation of SITUATIONS) {
      // Milliseconds between two keys: a fast typist and a slower one. The same delay holds for
      // the command and for the word after it.
      for (const delayMs of [25, 90]) {
        for (let round = 1; round <= ROUNDS; round++) {
          const found = await trySituation(person, situation, delayMs);
          if (found) wrong.push(`round ${round}, ${found}`);
        }
      }
    }
    assert.deepEqual(wrong, []);
  }, 3_600_000);

  test(`the first word for each service after a start arrives on a ${computer} computer`, async () => {
    const wrong: string[] = [];
    for (let round = 1; round <= ROUNDS; round++) {
      // Every round needs a new application, because a service can be visited for the first time
      // only once after a start.
      for (const found of await visitAll(computer === 'slow')) wrong.push(`round ${round}, ${found}`);
    }
    assert.deepEqual(wrong, []);
  }, 3_600_000);
}

for (const frameOf of ['the same site', 'another site'] as const) {
  test(`what follows a click into a frame of ${frameOf} stands there, while somebody elsewhere works`, async () => {
    const person = await startTypingPerson({ frameOf });
    onTestFinished(person.stop);
    await until(() => person.told.get('chat'), 'the first service', 60_000);
    await pause(AFTER_START_MS);
    await letViewerWork(person);
    const wrong: string[] = [];
    for (let click = 1; click <= CLICKS; click++) {
      await person.click(AT.page);
      await pause(150);
      const { chat } = await person.typeAfter([], WORD, 25);
      // `typeAfter` tells just what is new, so the words of earlier clicks do not count. A word
      // that went elsewhere leaves no `chat` in the answer and is noted as "click 12: undefined".
      if (chat !== WORD) wrong.push(`click ${click}: ${chat}`);
      await pause(NEXT_CLICK_MS);
    }
    assert.deepEqual(wrong, []);
  }, 3_600_000);
}

/**
 * Starts an application, types one word into each service but the first, and answers a line for
 * every word that did not arrive whole.
 */
async function visitAll(isSlow: boolean) {
  const person = await startTypingPerson({ pages: PAGES });
  // Does nothing until the computer has been slowed, so that the `finally` below can call it even
  // if the first service never came.
  let speedUp = () => {};
  try {
    await until(() => person.told.get('chat')?.hasKeyboard, 'the first service', 60_000);
    await pause(AFTER_START_MS);
    // Slowed only now: the start itself is not what is tried.
    if (isSlow) speedUp = slowDown(person.app.processId());
    const wrong: string[] = [];
    for (const [at, page] of PAGES.entries()) {
      if (at === 0) continue; // it is open
      // Command and word go out in one run, with no wait for the service between them. For 'mail',
      // at 1, that is ctrl+2 and then the word.
      await person.app.xdotool('key', '--delay', 25, `ctrl+${at + 1}`, 'type', '--delay', 25, WORD);
      // The whole word has to match: if the first letter is lost, 'opisusu' never becomes equal
      // and the wait runs out.
      const hasCome = () => person.told.get(page)?.text === WORD;
      // A wait that runs out is noted and not thrown, so the remaining services still get their
      // turn.
      await until(hasCome, '', 10_000).catch(() => wrong.push(`${page}: ${person.told.get(page)?.text}`));
    }
    return wrong;
  } finally {
    // Undone before the stop, so that the application does not have to end at the slow speed.
    speedUp();
    await person.stop();
  }
}
