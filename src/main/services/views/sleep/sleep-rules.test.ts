import { expect, test } from 'vitest';
import { autoSleepAfterMs, type SleepConfig } from '../../../../shared/services/auto-sleep';
import { pickAutoSleep, pickMemorySleep, type SleepCandidate, sweepIntervalMs } from './auto-sleep';
import { availableMemoryKb, memoryPressure } from './memory-pressure';
import { type PrewarmFacts, prewarmBlock } from './prewarm-block';
import { planWarmup } from './warmup-plan';

const MINUTE = 60_000;
const off: SleepConfig = { hibernateAfterMs: null, autoAfterMs: 30 * MINUTE, onDemandEnabled: false };

test('warms chat services first, then the on-demand ones that never sleep', () => {
  const services = [
    { id: 'sheet', isEnabled: true, lifecycle: 'ondemand', sleep: 'never' },
    { id: 'docs', isEnabled: true, lifecycle: 'ondemand', sleep: 'default' },
    { id: 'chat', isEnabled: true, lifecycle: 'chat', sleep: 'auto' },
    { id: 'off', isEnabled: false, lifecycle: 'chat', sleep: 'default' },
    { id: 'shown', isEnabled: true, lifecycle: 'chat', sleep: 'default' },
  ] as const;
  expect(planWarmup(services, 'shown')).toEqual({ warm: ['chat', 'sheet'], deferred: ['docs'] });
});

const delays: Array<
  [string, SleepCandidate['lifecycle'], SleepCandidate['sleep'], Partial<SleepConfig>, number | null]
> = [
  ['chat, all off', 'chat', 'default', {}, null],
  ['own choice, all off', 'chat', 'auto', {}, 30],
  ['on demand, switch off', 'ondemand', 'default', {}, null],
  ['on demand, switch on', 'ondemand', 'default', { onDemandEnabled: true }, 30],
  ['the smaller of two', 'chat', 'auto', { hibernateAfterMs: 5 * MINUTE }, 5],
  ['never wins', 'ondemand', 'never', { hibernateAfterMs: 5 * MINUTE, onDemandEnabled: true }, null],
];
for (const [name, lifecycle, sleep, config, minutes] of delays) {
  test(`sleep delay: ${name}`, () => {
    const expected = minutes === null ? null : minutes * MINUTE;
    expect(autoSleepAfterMs({ lifecycle, sleep }, { ...off, ...config })).toBe(expected);
  });
}

const candidate = (id: string, idleMinutes: number, changes: Partial<SleepCandidate> = {}): SleepCandidate => ({
  id,
  lifecycle: 'chat',
  sleep: 'auto',
  lastActivityAt: (100 - idleMinutes) * MINUTE,
  isActive: false,
  isHeld: false,
  isAudible: false,
  isBusy: false,
  lastInputAt: null,
  notBefore: null,
  ...changes,
});

test('puts to sleep only what is idle and free', () => {
  const candidates = [
    candidate('idle', 30),
    candidate('used', 29),
    candidate('active', 60, { isActive: true }),
    candidate('held', 60, { isHeld: true }),
    candidate('sounding', 60, { isAudible: true }),
    candidate('busy', 60, { isBusy: true }),
    candidate('prewarmed', 60, { notBefore: 101 * MINUTE }),
  ];
  expect(pickAutoSleep(candidates, 100 * MINUTE, off)).toEqual(['idle']);
});

test('gives up the longest unused service when memory is short, never one touched within ten minutes', () => {
  const candidates = [
    candidate('twenty', 20),
    candidate('thirty', 30),
    candidate('touched', 60, { lastInputAt: 91 * MINUTE }),
    candidate('wanted', 60, { sleep: 'default' }),
  ];
  expect(pickMemorySleep(candidates, 100 * MINUTE, off)).toBe('thirty');
});

const intervals: Array<[Partial<SleepConfig>, number]> = [
  [{}, 30_000],
  [{ hibernateAfterMs: 5 * MINUTE }, 30_000],
  [{ hibernateAfterMs: 2_000 }, 500],
  [{ hibernateAfterMs: 400 }, 250],
  [{ autoAfterMs: 400 }, 30_000],
];
test('looks more often when the delays are short', () => {
  expect(intervals.map(([config]) => sweepIntervalMs({ ...off, ...config }))).toEqual(intervals.map(([, ms]) => ms));
});

test('recognises short memory by the application or by what is free', () => {
  const sample = { appBytes: 10, totalBytes: 100, freeBytes: 50 };
  expect(memoryPressure(sample)).toBe(false);
  expect(memoryPressure({ ...sample, appBytes: 40 })).toBe(true);
  expect(memoryPressure({ ...sample, freeBytes: 10 })).toBe(true);
  expect(memoryPressure({ appBytes: null, totalBytes: 100, freeBytes: -1 })).toBe(false);
  expect(memoryPressure(null)).toBe(false);
});

test('counts as available what each system can still give', () => {
  const memory = { totalKiB: 100, freeKiB: 10, availableKiB: 40, fileBackedKiB: 20, purgeableKiB: 90 };
  const platforms = ['win32', 'linux', 'darwin'] as const;
  expect(platforms.map((platform) => availableMemoryKb(platform, memory))).toEqual([10, 40, 100]);
});

const asleep: PrewarmFacts = {
  isDisposed: false,
  isAppLocked: false,
  isPrivacyActive: false,
  hasUiFailed: false,
  hasTeamPanel: false,
  hasView: false,
  runtime: { status: 'hibernated', sleepReason: 'idle' },
  isCreationBlocked: false,
  isServiceLocked: false,
  isAutomated: false,
  isMemoryShort: () => false,
  prewarmedAt: null,
  now: 100_000,
};
const prewarms: Array<[Partial<PrewarmFacts>, ReturnType<typeof prewarmBlock>]> = [
  [{}, null],
  [{ runtime: { status: 'hibernated', sleepReason: 'manual' } }, 'not_auto_sleep'],
  [
    {
      hasView: true,
      isMemoryShort: () => {
        throw new Error('must not be measured');
      },
    },
    'awake',
  ],
  [{ isMemoryShort: () => true }, 'memory'],
  [{ prewarmedAt: 85_001 }, 'recent'],
  [{ prewarmedAt: 85_000 }, null],
  [{ prewarmedAt: 100_001 }, null],
];
test('wakes a service for the pointer only when it fell asleep by itself and nothing speaks against it', () => {
  expect(prewarms.map(([facts]) => prewarmBlock({ ...asleep, ...facts }))).toEqual(prewarms.map(([, block]) => block));
});
