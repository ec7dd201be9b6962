import { expect, test } from 'vitest';
import { createPageInput } from './page-input';

test("a person's command that comes between the keys of a viewer is the person's", () => {
  const input = createPageInput({ target: () => ({ send: () => new Promise(() => {}) }) as never });
  for (const key of ['End', 'Tab']) void input.send({ type: 'keyDown', key, code: key });
  const arrived = ['control+1', 'end', 'control+tab', 'tab'].map((command) => input.noteArrived('keyDown', command));
  expect(arrived).toEqual([false, true, false, true]);
});

test("a stray click passes for the person's, but not one that a viewer has sent", () => {
  const sent: string[] = [];
  const send = (_: string, { type }: { type: string }) => new Promise(() => sent.push(type));
  const setUp = () => createPageInput({ target: () => ({ send }) as never });
  const [ofPerson, ofViewer] = [setUp(), setUp()];
  const place = { x: 1, y: 1, button: 0 };
  void ofViewer.send({ type: 'mouseDown', x: 1, y: 1, button: 'left', clickCount: 1 });
  for (const input of [ofPerson, ofViewer]) {
    input.noteStrayMouse('strayPress', place);
    input.noteStrayMouse('strayRelease', place);
  }
  expect(sent).toEqual(['mousePressed', 'mousePressed', 'mouseReleased']);
});
