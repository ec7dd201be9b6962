import assert from 'node:assert/strict';
import { onTestFinished, test } from 'vitest';
import { startTypingPerson } from './typing-person';
import { SITUATIONS, trySituation } from './typing-situations';

test('every letter stands where the cursor was seen, also right after a command', async () => {
  const person = await startTypingPerson();
  onTestFinished(person.stop);
  const wrong: string[] = [];
  for (const situation of SITUATIONS) {
    const found = await trySituation(person, situation, 25);
    if (found) wrong.push(found);
  }
  assert.deepEqual(wrong, []);
}, 300_000);
