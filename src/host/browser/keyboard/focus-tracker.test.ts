import { expect, test } from 'vitest';
import type { Page } from '../../api';
import { createFocusTracker } from './focus-tracker';

test('a page that tells late of its turn takes the focus from nobody, and the window was never left', async () => {
  const tracker = createFocusTracker(console.error);
  const [owner, late] = [{}, {}] as [Page, Page];
  const left: unknown[] = [];
  tracker.onChanged((isInWindow) => isInWindow || left.push(tracker.page));

  tracker.setOwner(owner, async () => tracker.take(owner));
  tracker.take(owner);
  tracker.take(late);
  tracker.leave(late);
  await tracker.settled();
  expect([tracker.page, tracker.owner, left]).toEqual([owner, owner, []]);
});
