/*
 * Feeds scripted inputs to CallMachine and compares the changes it reports, so the time rules are
 * tested without a real clock. A case is a list of steps in seconds; `play` turns them into
 * milliseconds, passes them on in order and then advances to the end of the case, which brings out
 * the deadlines after the last step. The lines it returns leave out the caller, so a separate test
 * covers that.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { type CallInput, CallMachine } from './call-machine';

type Step = Record<string, unknown> & { at: number };
const SILENT = { pc: false, mic: false, video: false, audible: false };
const ring = (at: number, on = true, info = {}): Step => ({ at, type: 'ring', on, ...info });
const missed = (at: number): Step => ({ at, type: 'missed' });
/**
 * Each media step sets four levels anew, and what is not named is off: `media(100)` therefore
 * means that connection, microphone, camera and sound have stopped.
 */
const media = (at: number, levels: Partial<typeof SILENT> = {}): Step => ({ at, type: 'media', ...SILENT, ...levels });

/** Times are seconds. Each change reads "time call state kind reason". */
function play(steps: readonly Step[], untilS: number): string[] {
  let count = 0;
  const machine = new CallMachine(() => `call-${++count}`);
  // `input` first works off what fell due before its own time, so a time-out between two steps
  // appears here, ahead of the change that the later step causes.
  const changes = steps.flatMap(({ at, ...input }) => machine.input({ t: at * 1_000, ...input } as CallInput));
  changes.push(...machine.advance(untilS * 1_000));
  return changes.map(({ t, call, state, kind, endedReason }) =>
    [t / 1_000, call, state, kind, endedReason].filter((part) => part !== null).join(' '),
  );
}

/**
 * Name, steps, end in seconds, expected lines. In the first case the ring falls at 5, so the call
 * ends at 8. The notice at 9 changes the reason but not the time of ending, hence the removal at
 * 38, 30 s after 8.
 */
const cases: Array<[string, Step[], number, string[]]> = [
  [
    'stops ringing 3 s after the last ring; a later notice makes it missed',
    [ring(0), ring(5, false), missed(9)],
    40,
    [
      '0 1 ringing unknown',
      '8 1 ended unknown stopped_ringing',
      '9 1 ended unknown missed',
      '38 1 removed unknown missed',
    ],
  ],
  ['rings for 75 s at most', [ring(0)], 80, ['0 1 ringing unknown', '75 1 ended unknown timeout']],
  ['a time-out wins', [ring(0), ring(72, false)], 80, ['0 1 ringing unknown', '75 1 ended unknown timeout']],
  ['is answered by a connection', [ring(0), media(4, { pc: true })], 9, ['0 1 ringing unknown', '6 1 active voice']],
  [
    'is answered with video, and ends',
    [ring(0, true, { kind: 'video' }), media(4, { pc: true }), media(100)],
    104,
    ['0 1 ringing video', '6 1 active video', '103 1 ended video ended'],
  ],
  [
    'may be answered late',
    [ring(0), media(80, { pc: true })],
    83,
    ['0 1 ringing unknown', '75 1 ended unknown timeout', '82 1 active voice'],
  ],
  [
    'later media are another call',
    [ring(0), media(89, { pc: true })],
    92,
    ['0 1 ringing unknown', '75 1 ended unknown timeout', '91 2 active voice'],
  ],
  ['a forgotten microphone is no call', [media(0, { mic: true })], 60, []],
  [
    'a microphone needs sound',
    [media(0, { mic: true }), media(15, { mic: true, audible: true })],
    20,
    ['15 1 active voice'],
  ],
  [
    'sound counts for 10 s',
    [media(0, { mic: true, audible: true }), media(2, { mic: true })],
    20,
    ['10 1 active voice'],
  ],
  [
    'survives a short gap, and may gain video',
    [media(0, { pc: true }), media(10), media(12, { mic: true, video: true })],
    30,
    ['2 1 active voice', '12 1 active video'],
  ],
  ['is missed out of the blue', [missed(0)], 1, ['0 1 ended unknown missed']],
  [
    'a second call rings beside the first, and is not answered by its media',
    [media(0, { pc: true }), ring(5)],
    20,
    ['2 1 active voice', '5 2 ringing unknown'],
  ],
  [
    'a new call needs a new ring',
    [ring(0), ring(76), ring(80, false), ring(81)],
    82,
    ['0 1 ringing unknown', '75 1 ended unknown timeout', '81 2 ringing unknown'],
  ],
  [
    'an old input counts as one of now',
    [ring(10), missed(4)],
    11,
    ['10 1 ringing unknown', '10 1 ended unknown missed'],
  ],
];
for (const [name, steps, untilS, expected] of cases) {
  test(name, () => assert.deepEqual(play(steps, untilS), expected));
}

test('learns who calls while it rings', () => {
  const machine = new CallMachine(() => 'call-1');
  machine.input({ t: 0, type: 'ring', on: true, caller: 'Ana' });
  // This ring names no caller, yet the change must still carry the one learnt from the first ring.
  const news = machine.input({ t: 1_000, type: 'ring', on: true, kind: 'video' });
  assert.deepEqual([news.length, news[0]?.kind, news[0]?.caller], [1, 'video', 'Ana']);
  // An unknown kind must not replace the known 'video', and where nothing new is learnt nothing is
  // reported.
  assert.deepEqual(machine.input({ t: 2_000, type: 'ring', on: true, kind: 'unknown' }), []);
});
