import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { ServiceRuntimeStates } from '../../../shared/services/runtime-state';
import { createManualTimers } from '../../../testing/fixtures/manual-timers';
import { nullLogger } from '../../base/logging/logger';
import { createServiceRuntime } from './runtime';

const ID = 'chat-0a1b2c';

function setup() {
  const timers = createManualTimers(5_000);
  const runtime = createServiceRuntime({ timers, log: nullLogger });
  const news: Array<[atMs: number, unread: number | undefined]> = [];
  runtime.onChange((states: ServiceRuntimeStates) => news.push([timers.monotonicMs() - 5_000, states[ID]?.unread]));
  return { timers, runtime, news };
}

test('changes are gathered and told at most once in 100 ms, never inside the call', () => {
  const { timers, runtime, news } = setup();
  runtime.patch(ID, { unread: 1 });
  runtime.patch(ID, { unread: 2, title: 'a' });
  assert.deepEqual(news, []);
  timers.advance(0);
  timers.advance(50);
  runtime.patch(ID, { unread: 3 });
  timers.advance(20);
  runtime.patch(ID, { unread: 4 });
  timers.advance(1_000);
  assert.deepEqual(news, [
    [0, 2],
    [100, 4],
  ]);

  runtime.patch(ID, { unread: 5 });
  runtime.flushNow();
  runtime.flushNow();
  assert.deepEqual(news.slice(2), [[1_070, 5]]);
});

test('what does not change is not told', () => {
  const { timers, runtime, news } = setup();
  const error = { code: 'ERR_FAILED', message: 'x', kind: 'generic', retryAt: null } as const;
  runtime.patch(ID, { unread: 1, error });
  timers.advance(200);
  const state = runtime.get(ID);
  runtime.patch(ID, { unread: undefined, error: { ...error, retrying: undefined }, loggedIn: null });
  runtime.ensure(ID);
  assert.equal(runtime.get(ID), state);
  assert.equal(timers.pending(), 0);

  runtime.patch(ID, { error: null });
  assert.equal(runtime.get(ID)!.error, null);
  timers.advance(200);
  assert.equal(news.length, 2);
});

test('the states follow the list of services', () => {
  const { runtime } = setup();
  runtime.patch(ID, { unread: 1 });
  runtime.sync(['other-0a1b2c', ID]);
  assert.deepEqual(Object.keys(runtime.all()), [ID, 'other-0a1b2c']);
  assert.equal(runtime.get(ID)!.unread, 1);
  runtime.sync([]);
  assert.deepEqual(runtime.all(), {});
});

test('a transfer marks only a service that is there, and tells it at once', () => {
  const { runtime } = setup();
  const marked: string[] = [];
  runtime.onTransferMark((id) => marked.push(id));
  const mark = { key: 'k', direction: 'outgoing', mode: 'move' } as const;
  runtime.markTransfer(ID, mark);
  assert.equal(runtime.get(ID), undefined);
  runtime.ensure(ID);
  runtime.markTransfer(ID, null);
  runtime.markTransfer(ID, mark);
  runtime.markTransfer(ID, { ...mark });
  assert.deepEqual(marked, [ID]);
});

test('nothing is told after the end', () => {
  const { timers, runtime, news } = setup();
  runtime.patch(ID, { unread: 1 });
  runtime.dispose();
  runtime.patch(ID, { unread: 2 });
  timers.advance(1_000);
  assert.deepEqual(news, []);
  assert.equal(timers.pending(), 0);
});
