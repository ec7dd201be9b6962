import { expect, test } from 'vitest';
import { createTestViews, testDefinition, testService } from '../../../../testing/fixtures/test-views';
import { createMemoryHost } from '../../../../testing/memory-host/memory-host';
import { decideThrottling, type ThrottlingFacts } from './background-throttling';
import { decidePageVisibility, type PageVisibilityFacts } from './page-visibility';

const away: PageVisibilityFacts = {
  isShown: false,
  isWindowDrawn: true,
  isWindowFocused: true,
  isDriven: false,
  isWatched: false,
};
const sights: Array<[string, Partial<PageVisibilityFacts>, boolean, boolean]> = [
  ['hidden', {}, false, false],
  ['shown', { isShown: true }, true, true],
  ['shown in a window in the back', { isShown: true, isWindowFocused: false }, true, false],
  ['shown in a minimised window', { isShown: true, isWindowDrawn: false }, false, false],
  ['driven by automation', { isDriven: true }, true, true],
  ['watched from elsewhere', { isWatched: true }, true, false],
];
for (const [name, facts, visible, focused] of sights) {
  test(`a page that is ${name}`, () =>
    expect(decidePageVisibility({ ...away, ...facts })).toEqual({ visible, focused }));
}

const idle: ThrottlingFacts = {
  lifecycle: 'ondemand',
  sleep: 'default',
  isInForeground: false,
  isHeld: false,
  isHeardOrShared: () => false,
};
const speeds: Array<[string, Partial<ThrottlingFacts>, boolean]> = [
  ['an on-demand service in the back', {}, true],
  ['a chat', { lifecycle: 'chat' }, false],
  ['one that never sleeps', { sleep: 'never' }, false],
  ['the one on screen', { isInForeground: true }, false],
  ['one that automation needs', { isHeld: true }, false],
  ['one that plays music', { isHeardOrShared: () => true }, false],
];
for (const [name, facts, isSlow] of speeds) {
  test(`${isSlow ? 'slows down' : 'leaves alone'} ${name}`, () => {
    expect(decideThrottling({ ...idle, ...facts })).toBe(isSlow);
  });
}

test('tells a page once that it went out of sight, and keeps its speed over a new document', async () => {
  const host = createMemoryHost();
  const { views, open } = createTestViews(host, {
    services: [testService('a'), testService('b')],
    definitions: [testDefinition({ defaultPageVisibility: 'browser', lifecycle: 'ondemand' })],
  });
  const view = await open('a');
  const site = host.drive.page(view.page);
  views.stage.recheck();
  const before = site.received.length;
  views.stage.change({ activeId: 'b' });
  views.stage.recheck();
  expect(site.received.slice(before)).toEqual([
    { name: 'svc:page-visibility', payload: { visible: false, focused: false } },
  ]);
  expect(view.isThrottled).toBe(true);
  views.stage.change({ activeId: 'a' });
  await view.page.load('https://chat.example/next');
  expect(view.isThrottled).toBe(false);
});
