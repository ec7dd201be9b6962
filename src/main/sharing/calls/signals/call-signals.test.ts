/*
 * Drives CallSignalAggregator with the signs a service gives and checks which call changes come
 * out. The steps name a method and its arguments; `play` calls them in order, with seconds made
 * into milliseconds, and then advances to the end of the case. The expected times add up the
 * delays of two layers: the aggregator's own holding back and the rules of the machine beneath it.
 * The last test reads the flags `suspicious` and `busy` instead of the changes.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { CallSignalAggregator } from './call-signals';

/**
 * Leaves the methods that take the time first and answer with changes, which is what lets `play`
 * call them alike.
 */
type Signal = Exclude<
  keyof CallSignalAggregator,
  'calls' | 'busy' | 'suspicious' | 'isNotificationRinging' | 'nextDeadline'
>;
type Step = [atS: number, signal: Signal, ...args: unknown[]];

function play(steps: readonly Step[], untilS: number) {
  let count = 0;
  const signals = new CallSignalAggregator(() => `call-${++count}`);
  // The cast gives up the check of the arguments, so a step with wrong ones is not noticed by the
  // compiler.
  const act = (t: number, signal: Signal, args: unknown[]) =>
    (signals[signal] as (t: number, ...rest: unknown[]) => ReturnType<CallSignalAggregator['advance']>)(t, ...args);
  const changes = steps.flatMap(([atS, signal, ...args]) => act(atS * 1_000, signal, args));
  changes.push(...signals.advance(untilS * 1_000));
  // Null parts drop out, so a line without a name at its end means that no caller is known.
  const told = changes.map(({ t, call, state, endedReason, caller }) =>
    [t / 1_000, call, state, endedReason, caller].filter((part) => part !== null).join(' '),
  );
  return { told, signals };
}

/**
 * The first case shows how the delays add up: the notification holds for 30 s, the fallen level is
 * held back for 1 s, and the machine waits 3 s more, which gives 34. With sound that stops at 20,
 * it is 3 s of silence, then 1 s and 3 s, which gives 27.
 */
const cases: Array<[string, Step[], number, string[]]> = [
  [
    'a silent notification rings for 30 s',
    [[0, 'notifIncoming', 'a']],
    40,
    ['0 1 ringing', '34 1 ended stopped_ringing'],
  ],
  [
    'one that sounds rings as long as it sounds',
    [
      [0, 'notifIncoming', 'a'],
      [1, 'setAudible', true],
      [20, 'setAudible', false],
    ],
    40,
    ['0 1 ringing', '27 1 ended stopped_ringing'],
  ],
  [
    'the page closes its notification; another one does not matter',
    [
      [0, 'notifIncoming', 'a'],
      [2, 'notifClosed', 'b'],
      [5, 'notifClosed', 'a'],
    ],
    20,
    ['0 1 ringing', '9 1 ended stopped_ringing'],
  ],
  [
    'missed',
    [
      [0, 'notifIncoming', 'a'],
      [5, 'notifMissed'],
    ],
    20,
    ['0 1 ringing', '5 1 ended missed'],
  ],
  [
    'a dialog that flickers is none',
    [
      [0, 'setDom', true],
      [0.5, 'setDom', false],
    ],
    10,
    [],
  ],
  [
    'a dialog that outlives its call must go before the next one rings',
    [
      [0, 'setDom', true],
      [90, 'setDom', true],
      [95, 'setDom', false],
      [96, 'setDom', true],
    ],
    98,
    ['1 1 ringing', '76 1 ended timeout', '97 2 ringing'],
  ],
  [
    'the notification knows better who calls',
    [
      [0, 'setDom', true, { caller: 'Heading' }],
      [2, 'notifIncoming', 'a', { caller: 'Ana' }],
    ],
    3,
    ['1 1 ringing Heading', '2 1 ringing Ana'],
  ],
  [
    'the next call does not get the name of the last one',
    [
      [0, 'notifIncoming', 'a', { caller: 'Ana' }],
      [5, 'notifClosed', 'a'],
      [12, 'setDom', true],
    ],
    14,
    ['0 1 ringing Ana', '9 1 ended stopped_ringing Ana', '13 2 ringing'],
  ],
  [
    'sound, title and popup begin nothing',
    [
      [0, 'setAudible', true],
      [0, 'setPopupCall', true],
      [0, 'setTitleRinging', true],
    ],
    60,
    [],
  ],
  [
    'but each keeps a ring going',
    [
      [0, 'setTitleRinging', true],
      [0, 'notifIncoming', 'a'],
      [5, 'notifClosed', 'a'],
      [30, 'setTitleRinging', false],
    ],
    40,
    ['0 1 ringing', '34 1 ended stopped_ringing'],
  ],
  [
    'media that flicker are held back',
    [
      [0, 'setMedia', { pc: true, mic: true, video: false }],
      [0.9, 'setMedia', { pc: false, mic: false, video: false }],
      [5, 'setMedia', { pc: true, mic: true, video: false }],
    ],
    9,
    ['8 1 active'],
  ],
  [
    'a lost page rings no more',
    [
      [0, 'notifIncoming', null],
      [3, 'resetPageSources'],
    ],
    20,
    ['0 1 ringing', '7 1 ended stopped_ringing'],
  ],
];
for (const [name, steps, untilS, expected] of cases) {
  test(name, () => assert.deepEqual(play(steps, untilS).told, expected));
}

test('a ringtone is worth a look into the page, a sending call is not; only a call keeps the page awake', () => {
  // Plays only to 1 s, before a connection could make a call active, so `busy` comes here from the
  // raw levels or from a ringing call.
  const after = (...steps: Step[]) => {
    const { signals } = play(steps, 1);
    return { suspicious: signals.suspicious, busy: signals.busy };
  };
  const sound: Step = [0, 'setAudible', true];
  const sending: Step = [0, 'setMedia', { pc: true, mic: true, video: false }];
  assert.deepEqual(after(), { suspicious: false, busy: false });
  assert.deepEqual(after(sound), { suspicious: true, busy: false });
  // The sending connection explains the sound, so there is nothing to look for in the page, yet it
  // must stay awake.
  assert.deepEqual(after(sound, sending), { suspicious: false, busy: true });
  // A notification sets both flags, as it begins a call at once and the page may tell more about
  // it.
  assert.deepEqual(after([0, 'notifIncoming', 'a']), { suspicious: true, busy: true });
});
