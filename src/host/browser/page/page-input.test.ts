import { expect, test } from 'vitest';
import { createPageInput } from './page-input';

test("a person's command that comes between the keys of a viewer is the person's", () => {
  const input = createPageInput({ target: () => ({ send: () => new Promise(() => {}) }) as never });
  for (const key of ['End', 'Tab']) void input.send({ type: 'keyDown', key, code: key });
  const arrived = ['control+1', 'end', 'control+tab', 'tab'].map((command) => input.noteArrived('keyDown', command));
  expect(arrived).toEqual([false, true, false, true]);
});
