/*
 * Feeds made-up `Page.frameAttached` events to the flood detector on a fake clock and counts how
 * often it tells of a flood. Each case sets how many frames come, how far apart, and how long the
 * browser takes to answer.
 */
import assert from 'node:assert/strict';
import { afterEach, beforeEach, test, vi } from 'vitest';
import { ProtocolTarget } from '../protocol/protocol';
import { createFrameFlood } from './frame-flood';

// The detector measures delay with `performance.now()`, so that clock has to move together with
// the timers.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'performance'] }));
afterEach(() => void vi.useRealTimers());

/**
 * Both limits must be passed. 200 frames stay below 250, though the oldest question waits over a
 * second. At 40 ms apart each answer comes before the next frame and resets the count. With
 * answers after 300 ms the delay stays under 1,000. In the last case the 250th frame comes at
 * 1,245 ms, while the first question is open until 2,000; the queue does not empty after that, so
 * it is told once.
 */
const cases: Array<[string, { frames: number; everyMs: number; answerMs: number }, number]> = [
  ['many advertisements at once, on a slow computer', { frames: 200, everyMs: 6, answerMs: 3_000 }, 0],
  ['many frames over time, each made before the next', { frames: 600, everyMs: 40, answerMs: 30 }, 0],
  ['hundreds of cheap frames at once', { frames: 600, everyMs: 1, answerMs: 300 }, 0],
  ['more than the browser can make', { frames: 600, everyMs: 5, answerMs: 2_000 }, 1],
];
for (const [name, { frames, everyMs, answerMs }, told] of cases) {
  test(`a page with ${name} ${told ? 'is told of once' : 'is left alone'}`, async () => {
    const target = new ProtocolTarget({ id: 'page', kind: 'page', report: assert.ifError, write() {} });
    const floods: ProtocolTarget[] = [];
    const askBrowser = () => new Promise<void>((resolve) => void setTimeout(resolve, answerMs));
    createFrameFlood({ askBrowser, onFlood: (flooded) => floods.push(flooded) }).follow(target);
    for (let made = 0; made < frames; made++) {
      target.deliver({ method: 'Page.frameAttached' });
      // The async form also lets the promise callbacks run, without which no answer would be noted
      // between two frames.
      await vi.advanceTimersByTimeAsync(everyMs);
    }
    assert.equal(floods.length, told);
  });
}
