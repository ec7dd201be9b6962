import assert from 'node:assert/strict';
import { test } from 'vitest';
import { parseGraphicsEnd } from './graphics-end';

const said = (text: string) => `[12:34:0102/030405.678901:ERROR:content/browser/gpu/gpu_process_host.cc(999)] ${text}`;
const cases: Array<[string, string, string | undefined]> = [
  ['a crash with a dump', said('GPU process exited unexpectedly: exit_code=139'), 'crashed'],
  ['one that ended by itself', said('GPU process exited unexpectedly: exit_code=256'), 'abnormal-exit'],
  ['one that never began', said('GPU process launch failed: error_code=1002'), 'launch-failed'],
  ['other news', said("GPU process isn't usable. Goodbye."), undefined],
];
for (const [name, line, reason] of cases) {
  test(`reads in the browser's log: ${name}`, () => assert.equal(parseGraphicsEnd(line)?.reason, reason));
}
