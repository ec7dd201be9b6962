import { expect, test } from 'vitest';
import { createTestViews, testService } from '../../../../testing/fixtures/test-views';
import { createMemoryHost } from '../../../../testing/memory-host/memory-host';

test('a service that poses as another browser holds back no requests for that, and can stop posing', async () => {
  const appearance = { ...testService('a').appearance, userAgent: 'Firefox/140.0' };
  const { views, open, change } = createTestViews(createMemoryHost(), { services: [testService('a', { appearance })] });
  const view = await open();
  const handlers = () => views.sessions.muxFor('a')?.handlerNames().beforeSendHeaders;
  expect([view.page.userAgent, handlers()]).toEqual(['Firefox/140.0', []]);
  await change('a', { appearance: { ...appearance, userAgent: null } });
  expect([view.page.userAgent, handlers()]).toEqual(['Chrome/156', []]);
});

test('the session knows where its service lives, so that the host can guard the local network', async () => {
  const host = createMemoryHost();
  const { open, change } = createTestViews(host, { services: [testService('a')] });
  const { home } = host.drive.session((await open()).page.session);
  expect(home()).toBe('https://chat.example/');
  await change('a', { url: 'https://192.168.1.5/' });
  expect(home()).toBe('https://192.168.1.5/');
});
