import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { CodecVariant } from '../codecs/codec-variants';
import { classicCpuStep, FRESH_CPU_STATE } from './classic-quality';
import { currentTier, freshLadder, reconfigureLadder } from './ladder';
import { type CodecChoice, stepLadder } from './ladder-step';
import { type LadderConfig, ladderTiers } from './ladder-tiers';
import type { LadderTick } from './ladder-trouble';
import { readSendSample } from './send-sample';

const CONFIG: LadderConfig = {
  quality: 'auto',
  target: { w: 1920, h: 1080 },
  maxFps: 60,
  relay: false,
  relayCapKbps: 6_000,
};
const UHD = { w: 3840, h: 2160 };

const ladders: Array<[Partial<LadderConfig>, CodecVariant, string]> = [
  [{}, 'h264-cb', '1920@60:8000 1920@30:5000 1600@30:4000 1280@30:2500 1280@20:2000 1280@15:1500'],
  [{ relay: true }, 'vp8', '1920@30:5750 1600@30:4600 1280@30:2875 1280@20:2300 1280@15:1725'],
  [{ relay: true, relayCapKbps: 500 }, 'h264-cb', '1280@15:500'],
  [
    { target: UHD },
    'av1',
    '3840@60:14000 3840@30:9800 2880@30:9800 1920@30:3500 1600@30:2800 1280@30:1750 1280@20:1400 1280@15:1050',
  ],
  [
    { quality: 'tajam', target: { w: 2560, h: 1440 } },
    'vp9',
    '2560@30:6400 2560@20:4800 2560@15:4000 2560@10:3200 1920@10:2000',
  ],
  [{ quality: 'lancar', target: UHD }, 'h264-cb', '2560@60:12000'],
  [{ quality: 'hemat' }, 'h264-cb', '1280@15:1000 960@15:1000 960@10:800'],
];
test.each(ladders)('the tiers of %j in %s', (change, codec, wanted) => {
  assert.equal(
    ladderTiers({ ...CONFIG, ...change }, codec)
      .map(({ w, fps, kbps }) => `${w}@${fps}:${kbps}`)
      .join(' '),
    wanted,
  );
});

function climb(choice: Partial<CodecChoice> = {}) {
  const clean = {
    dtMs: 2_000,
    live: true,
    fpsSrc: 30,
    fpsSent: 30,
    cpuMs: 0,
    bwMs: 0,
    reason: null,
    encodeMs: 5,
    frames: 60,
    availKbps: 9_000,
    sentKbps: 2_000,
  };
  let ladder = freshLadder({ ...CONFIG, maxFps: 30 }, 'vp9');
  let now = 0;
  return {
    ladder: () => ladder,
    /** Where the ladder stands after so many seconds. */
    after(seconds: number, tick: Partial<LadderTick> = {}) {
      for (const end = now + seconds * 1_000; now < end; ) {
        now += 2_000;
        ladder = stepLadder(
          ladder,
          { ...clean, now, ...tick },
          { rank: ['vp9'], gpu: [], avoid: [], switchable: true, observedHw: null, ...choice },
        );
      }
      return `${ladder.codec} ${currentTier(ladder)?.tier}`;
    },
  };
}

const CPU = { cpuMs: 2_000 };
const NARROW = { availKbps: 1_000, sentKbps: 950, fpsSent: 10 };
test.each<[string, Partial<LadderTick>, string]>([
  ['a busy computer', CPU, 'r3f30'],
  ['a slow encoder', { encodeMs: 40 }, 'r3f30'],
  ['frames that lag on a free link', { fpsSent: 15 }, 'r3f30'],
  ['a narrow link', NARROW, 'r3f30'],
  ['a still page', { ...CPU, fpsSrc: 1.5 }, 'r0f30'],
  ['the neutral screen', { ...CPU, live: false }, 'r0f30'],
])('four seconds of %s', (_, tick, tier) => {
  const { after } = climb();
  assert.deepEqual([after(2, tick), after(2, tick)], ['vp9 r0f30', `vp9 ${tier}`]);
});

test('a step up that fails soon is tried again later', () => {
  const { after, ladder } = climb();
  after(4, CPU);
  assert.deepEqual([after(14), after(2), after(4, CPU)], ['vp9 r3f30', 'vp9 r0f30', 'vp9 r3f30']);
  assert.equal(currentTier(reconfigureLadder(ladder(), { ...ladder().config, target: UHD }))?.w, 1600);
  assert.deepEqual([after(24), after(2)], ['vp9 r3f30', 'vp9 r0f30']);
});

test('a busy computer moves to the graphics card, and a narrow link back to the better codec', () => {
  const { after } = climb({ rank: ['vp9', 'h264-cb'], gpu: ['h264-cb'] });
  assert.deepEqual([after(4, CPU), after(4, NARROW), after(26)], ['h264-cb r0f30', 'h264-cb r3f30', 'h264-cb r0f30']);
  assert.equal(after(20), 'vp9 r0f30');
});

test('the classic levels pass over those that change nothing', () => {
  let state = FRESH_CPU_STATE;
  const after = (ticks: number, limitation: 'cpu' | 'none') => {
    for (let tick = 0; tick < ticks; tick++) state = classicCpuStep(state, { limitation, dtMs: 2_000 }, 'tajam');
    return state.level;
  };
  assert.deepEqual(
    [
      after(2, 'cpu'),
      after(1, 'none'),
      after(2, 'cpu'),
      after(1, 'cpu'),
      after(14, 'none'),
      after(1, 'none'),
      after(12, 'cpu'),
    ],
    [0, 0, 0, 3, 3, 0, 5],
  );
});

test('a sample tells what happened since the one before', () => {
  const report = (seconds: number) =>
    new Map<string, Record<string, unknown>>([
      [
        'out',
        {
          type: 'outbound-rtp',
          kind: 'video',
          bytesSent: seconds * 125_000,
          framesSent: seconds * 20,
          framesEncoded: seconds * 20,
          totalEncodeTime: seconds / 10,
          qualityLimitationDurations: { cpu: seconds / 2 },
        },
      ],
      [
        'pair',
        {
          type: 'candidate-pair',
          state: 'succeeded',
          nominated: true,
          localCandidateId: 'here',
          remoteCandidateId: 'there',
        },
      ],
      ['here', { candidateType: 'host', address: '8.8.8.8' }],
      ['there', { candidateType: 'prflx', address: '192.168.1.20' }],
    ]);
  const { counters } = readSendSample(report(4), null, 4_000);
  const { kbps, fps, encodeMs, cpuMs, bwMs, path, pairKind } = readSendSample(report(6), counters, 6_000);
  assert.deepEqual([kbps, fps, encodeMs, cpuMs, bwMs, path, pairKind], [1_000, 20, 5, 1_000, null, 'p2p', 'lan']);
  assert.equal(readSendSample(report(1), counters, 6_000).kbps, 0);
});
