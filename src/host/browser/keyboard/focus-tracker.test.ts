import { expect, test } from 'vitest';
import type { Page } from '../../api';
import { createFocusTracker } from './focus-tracker';

test('a page that tells late of its turn takes the focus from nobody, and the window was never left', async () => {
  const tracker = createFocusTracker(console.error);
  const newPage = () => ({ onDestroyed: () => () => {} }) as unknown as Page;
  const [owner, late] = [newPage(), newPage()];
  const left: unknown[] = [];
  tracker.onChanged((isInWindow) => isInWindow || left.push(tracker.page));

  const takeBack = async () => tracker.take(owner, takeBack);
  tracker.take(owner, takeBack);
  tracker.take(late, async () => {});
  tracker.leave(late);
  await tracker.settled();
  expect([tracker.page, tracker.lastPage, left]).toEqual([owner, owner, []]);
});
