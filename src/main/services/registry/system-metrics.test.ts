import assert from 'node:assert/strict';
import { test } from 'vitest';
import { buildSystemMetrics } from './system-metrics';

test('each process counts once, for the first service that runs it', () => {
  const sample = (pid: number, cpuPercent: number, megabytes: number) => ({
    pid,
    cpuPercent,
    workingSetKB: megabytes * 1_024,
  });
  const metrics = buildSystemMetrics(
    [sample(1, 1.26, 100), sample(2, Number.NaN, -5), sample(10, 2, 50), sample(11, 3, 25), sample(20, 0, 75)],
    {
      corePid: 1,
      servicePids: new Map([
        ['b', [10, 11]],
        ['a', [20, 11]],
        ['closed', [99]],
      ]),
    },
    new Date(0),
  );
  assert.deepEqual(metrics, {
    app: { pid: 1, cpuPercent: 1.3, memoryMB: 100, processCount: 2 },
    services: [
      { serviceId: 'a', pid: 20, cpuPercent: 0, memoryMB: 75 },
      { serviceId: 'b', pid: 10, cpuPercent: 5, memoryMB: 75 },
    ],
    totalMemoryMB: 250,
    sampledAt: '1970-01-01T00:00:00.000Z',
  });
});
