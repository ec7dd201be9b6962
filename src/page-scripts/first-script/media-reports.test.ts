import assert from 'node:assert/strict';
import { afterEach, beforeEach, test, vi } from 'vitest';
import type { ServiceMediaMessage } from '../../shared/services/page-message-schemas';
import { createMediaReports } from './media-reports';

const tracks = (mic: number): ServiceMediaMessage => ({ k: 'tracks', mic, cam: 0 });
const calls = (sending: number): ServiceMediaMessage => ({ k: 'pc', connected: 1, sending });

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] }));
afterEach(() => void vi.useRealTimers());

test('reports wait for the core, and of what waits only the latest is told', () => {
  const sent: ServiceMediaMessage[] = [];
  const report = createMediaReports((message) => void sent.push(message));
  for (let mic = 1; mic <= 12; mic++) report(tracks(mic));
  for (const sending of [1, 0]) report(calls(sending));
  vi.advanceTimersByTime(1_000);
  assert.equal(sent.length, 10);
  vi.advanceTimersByTime(200);
  assert.deepEqual(sent.slice(10), [tracks(12), calls(0)]);
});
