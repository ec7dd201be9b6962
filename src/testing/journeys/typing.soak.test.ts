// The same as typing.browser.test.ts again and again, at the speeds of two people, also on a slow computer.
import assert from 'node:assert/strict';
import { onTestFinished, test } from 'vitest';
import { slowDown } from '../desk/slow-processes';
import { startTypingPerson } from './typing-person';
import { SITUATIONS, trySituation } from './typing-situations';

const ROUNDS = 5;

for (const computer of ['quick', 'slow']) {
  test(`every letter stands where the cursor was seen, on a ${computer} computer`, async () => {
    const person = await startTypingPerson();
    onTestFinished(person.stop);
    if (computer === 'slow') onTestFinished(slowDown(person.app.processId()));
    const wrong: string[] = [];
    // One situation after the other: the popup of the last ones stays and would cover the page.
    for (const situation of SITUATIONS) {
      for (const delayMs of [25, 90]) {
        for (let round = 1; round <= ROUNDS; round++) {
          const found = await trySituation(person, situation, delayMs);
          if (found) wrong.push(`round ${round}, ${found}`);
        }
      }
    }
    assert.deepEqual(wrong, []);
  }, 3_600_000);
}
