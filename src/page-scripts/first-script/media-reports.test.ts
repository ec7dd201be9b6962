import assert from 'node:assert/strict';
import { afterEach, beforeEach, test, vi } from 'vitest';
import type { ServiceMediaMessage } from '../../shared/services/page-message-schemas';
import { createMediaReports } from './media-reports';

const ask = (number: number): ServiceMediaMessage => ({ k: 'gdm', gdm: `${number}`, audio: false, surface: null });
const tracks = (mic: number): ServiceMediaMessage => ({ k: 'tracks', mic, cam: 0 });

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] }));
afterEach(() => void vi.useRealTimers());

test('reports wait for the core, and only the latest use of the devices is told', () => {
  const sent: ServiceMediaMessage[] = [];
  const report = createMediaReports((message) => void sent.push(message));
  for (let number = 0; number < 12; number++) report(ask(number));
  for (const mic of [1, 2, 0]) report(tracks(mic));
  vi.advanceTimersByTime(1_000);
  assert.equal(sent.length, 10);
  vi.advanceTimersByTime(200);
  assert.deepEqual(sent.slice(10), [ask(10), ask(11), tracks(0)]);
});

test('a page that asks for the screen without end loses its requests, but not the end of a share', () => {
  const sent: ServiceMediaMessage[] = [];
  const report = createMediaReports((message) => void sent.push(message));
  for (let number = 0; number < 1_000; number++) report(ask(number));
  report({ k: 'share_ended', share: 'share-01' });
  vi.advanceTimersByTime(20_000);
  assert.equal(sent.length, 75);
  assert.equal(sent.at(-1)?.k, 'share_ended');
});
