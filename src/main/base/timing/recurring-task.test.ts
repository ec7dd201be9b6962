import assert from 'node:assert/strict';
import { test } from 'vitest';
import { createManualTimers } from '../../../testing/fixtures/manual-timers';
import { createRecurringTask } from './recurring-task';

test('comes round only while there is something to do, also when its own work ends that', () => {
  const timers = createManualTimers();
  const ran: number[] = [];
  let left = 0;
  const task = createRecurringTask({
    timers,
    periodMs: 10,
    isNeeded: () => left > 0,
    run() {
      ran.push(timers.monotonicMs());
      left--;
      task.look();
    },
  });
  task.look();
  assert.equal(timers.pending(), 0);

  left = 3;
  task.look();
  task.look();
  timers.advance(100);
  assert.deepEqual([ran, timers.pending()], [[0, 10, 20], 0]);

  left = 1;
  task.look();
  assert.deepEqual([ran, timers.pending()], [[0, 10, 20, 100], 0]);
});
