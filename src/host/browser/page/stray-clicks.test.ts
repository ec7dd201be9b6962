import { expect, test } from 'vitest';
import { createStrayClicks } from './stray-clicks';

/** Lower case: the page has it. Upper case: it went astray. "-": a second passes. */
function follow(story: string) {
  const sent: string[] = [];
  let now = 0;
  const clicks = createStrayClicks({
    press: ({ x }) => sent.push(`press ${x}`),
    release: ({ x }) => sent.push(`release ${x}`),
    now: () => now,
  });
  [...story].forEach((step, x) => {
    if (step === 'p') clicks.notePress();
    if (step === 'P') clicks.notePress({ x, y: 0, button: 0 });
    if (step === 'r') clicks.noteRelease();
    if (step === 'R') clicks.noteRelease({ x, y: 0, button: 0 });
    if (step === '-') now += 1_000;
  });
  return sent.join(', ');
}

test.each([
  ['pr', ''],
  ['PR', 'press 0, release 1'],
  ['Pr', 'press 0, release 0'],
  ['pR', 'release 1'],
  ['rP', 'press 1, release 1'], // heard of in the wrong order
  ['r-P', ''], // still held
  ['r-Pr', 'press 2, release 2'],
  ['pRrPR', 'release 1, press 3, release 4'], // after its own release a click is complete
  ['PRprPR', 'press 0, release 1, press 4, release 5'], // two clicks on two tiles
  ['PRPRPRPRPR', 'press 0, release 1, press 2, release 3, press 4, release 5'], // its own come back
])('%s: %s', (story, sent) => expect(follow(story)).toBe(sent));
