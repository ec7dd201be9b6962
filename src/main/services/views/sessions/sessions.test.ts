import { expect, test } from 'vitest';
import { createTestViews, testService } from '../../../../testing/fixtures/test-views';
import { createMemoryHost } from '../../../../testing/memory-host/memory-host';
import { hidesBrand } from './client-hints';
import { chooseSpellLanguages } from './spell-check';

const languages: Array<[string[], string[], string[]]> = [
  [['en-GB', 'fr'], ['en-US'], ['en-GB']],
  [
    ['id', 'en-US'],
    ['id', 'en-US', 'ID'],
    ['id', 'en-US'],
  ],
  [['en', 'en-GB'], ['en-US', 'de'], ['en']],
];
test('checks spelling in the nearest languages that there are', () => {
  expect(languages.map(([offered, wanted]) => chooseSpellLanguages(offered, wanted))).toEqual(
    languages.map(([, , chosen]) => chosen),
  );
});

test('recognises a browser that must not name its brand', () => {
  const agents = ['Mozilla/5.0 Chrome/156.0 Safari/537.36', 'Mozilla/5.0 Gecko/2010 Firefox/140.0', 'Chrome/x'];
  expect(agents.map(hidesBrand)).toEqual([false, true, true]);
});

test('a service that poses as another browser sends no brand, until it stops posing', async () => {
  const appearance = { ...testService('a').appearance, userAgent: 'Firefox/140.0' };
  const { views, open, change } = createTestViews(createMemoryHost(), { services: [testService('a', { appearance })] });
  const view = await open();
  const handlers = () => views.sessions.muxOf('a')?.handlerNames().beforeSendHeaders;
  expect([view.page.userAgent, handlers()]).toEqual(['Firefox/140.0', ['core:client-hints']]);
  await change('a', { appearance: { ...appearance, userAgent: null } });
  expect([view.page.userAgent, handlers()]).toEqual(['Chrome/156', []]);
});
