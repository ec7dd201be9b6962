import assert from 'node:assert/strict';
import { test } from 'vitest';
import { createTitleUnreadStabilizer } from './title-unread-stabilizer';

test('a count shows at once, and its drop to zero after three seconds of zeros', () => {
  const count = createTitleUnreadStabilizer({ initial: 5 });
  assert.equal(count.next(0, 0), null);
  assert.equal(count.next(4, 1_000), 4);
  assert.equal(count.next(0, 2_000), null);
  assert.equal(count.next(0, 4_999), null);
  assert.equal(count.settle(count.dueAt()!), 0);
  assert.equal(count.next(0, 5_001), 0);
  assert.equal(count.dueAt(), null);
});

test('a pending zero can be shown early or forgotten', () => {
  const count = createTitleUnreadStabilizer({ initial: 5 });
  count.next(0, 0);
  count.reset();
  assert.equal(count.flush(), null);
  count.next(0, 10);
  assert.equal(count.flush(), 0);
});
