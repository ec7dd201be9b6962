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

test('a page that gets the focus behind another program brings nobody into the window', async () => {
  const tracker = createFocusTracker(console.error);
  const page = {} as Page;
  const news: boolean[] = [];
  tracker.onChanged((isInWindow) => news.push(isInWindow));
  tracker.take(page);
  tracker.setActive(false);
  tracker.leave(page);
  tracker.take(page); // by a script, or for an assistant
  expect([tracker.page === page, tracker.isInWindow, news.at(-1)]).toEqual([true, false, false]);
  tracker.setActive(true);
  expect([tracker.isInWindow, news.at(-1)]).toEqual([true, true]);
});
