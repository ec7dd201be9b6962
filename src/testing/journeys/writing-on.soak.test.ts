// Every way in which a page can go away, against everything that may have been clicked last, on two computers.
import assert from 'node:assert/strict';
import { onTestFinished, test } from 'vitest';
import { slowDown } from '../desk/slow-processes';
import { CLICKS, startWritingPerson, TROUBLES, tryWritingOn } from './writing-person';

/** A slow one needs more than a minute for each try. */
const ROUNDS = { quick: 2, slow: 1 };

for (const computer of ['quick', 'slow'] as const) {
  test(`whoever writes on finds every letter in its place, on a ${computer} computer`, async () => {
    const person = await startWritingPerson();
    onTestFinished(person.stop);
    if (computer === 'slow') onTestFinished(slowDown(person.app.processId()));
    const wrong: string[] = [];
    for (let round = 1; round <= ROUNDS[computer]; round++) {
      for (const trouble of Object.keys(TROUBLES) as Array<keyof typeof TROUBLES>) {
        for (const clicked of Object.keys(CLICKS) as Array<keyof typeof CLICKS>) {
          const found = await tryWritingOn(person, trouble, clicked);
          if (found) wrong.push(`round ${round}, ${found}`);
        }
      }
    }
    assert.deepEqual(wrong, []);
  }, 3_600_000);
}
