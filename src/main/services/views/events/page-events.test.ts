import { expect, test } from 'vitest';
import { createTestViews, type TestViewsOptions, testDefinition } from '../../../../testing/fixtures/test-views';
import { createMemoryHost, type MemoryHostOptions } from '../../../../testing/memory-host/memory-host';

async function setup(options: TestViewsOptions = {}, hostOptions: MemoryHostOptions = {}) {
  const host = createMemoryHost(hostOptions);
  const made = createTestViews(host, options);
  const view = await made.open();
  return { host, ...made, view, site: host.drive.page(view.page) };
}

test('a clicked link to another site opens the browser; a frame in the page cannot', async () => {
  const { site, openedOutside, timers, view, runtime } = await setup();
  const initiator = { ...view.page.mainFrame!, origin: 'https://ads.example' };
  expect(await site.navigate('https://news.example/1', { initiator, by: 'script' })).toBe(false);
  expect(runtime.get('a')?.heldBack).toBe('https://news.example/1');
  site.input('mouseDown');
  expect(await site.navigate('https://news.example/2')).toBe(false);
  timers.advance(5_001);
  await site.navigate('https://news.example/3', { initiator });
  expect(openedOutside).toEqual(['https://news.example/2']);
  expect([view.page.url, runtime.get('a')?.status]).toEqual(['https://chat.example/', 'ready']);
});

test('a sign-in stays in the view on its way through other sites, until the person leaves by a link', async () => {
  const { site, openedOutside, view, runtime, timers } = await setup();
  site.input('mouseDown');
  expect(await site.navigate('https://company.example/', { by: 'script' })).toBe(true);
  expect(runtime.get('a')?.offHost).toBe('company.example');
  site.input('mouseDown');
  expect(await site.navigate('https://company.example/other-way')).toBe(true);
  expect(await site.navigate('https://tokens.example/', { by: 'script' })).toBe(true);
  expect(await site.navigate('https://news.example/')).toBe(true);
  expect(openedOutside).toEqual([]);
  timers.advance(10);
  site.input('mouseDown');
  expect(await site.navigate('https://ads.example/')).toBe(false);
  expect([view.page.url, openedOutside]).toEqual(['https://news.example/', ['https://ads.example/']]);
});

test('a clicked mail link is explained, at most once in ten seconds', async () => {
  const { host, site, toasts, timers } = await setup();
  site.input('mouseDown');
  await site.navigate('mailto:someone@example.org');
  await site.navigate('mailto:someone@example.org');
  expect(toasts).toMatchObject([{ copyText: 'someone@example.org' }]);
  timers.advance(10_000);
  site.input('mouseDown');
  await site.navigate('mailto:someone@example.org', { isMainFrame: false }); // in a mail's preview
  expect(toasts).toHaveLength(2);
  timers.advance(10_000);
  site.input('mouseDown');
  const window = site.openWindow('https://chat.example/letter')!;
  window.focus();
  const popup = host.drive.page(window.page!);
  popup.input('mouseDown');
  await popup.navigate('mailto:someone@example.org');
  expect(toasts).toHaveLength(3);
});

test('a click that led the page to another site does not open the browser there', async () => {
  const definitions = [testDefinition({ defaultOpenLinks: 'inside' })];
  const { site, openedOutside, timers, runtime } = await setup({ definitions });
  site.input('mouseDown');
  timers.advance(10);
  expect(await site.navigate('https://news.example/')).toBe(true);
  expect(runtime.get('a')?.offHost).toBe('news.example');
  site.openWindow('https://ads.example/');
  expect(openedOutside).toEqual([]);
  timers.advance(10);
  site.input('mouseDown');
  site.openWindow('https://ads.example/');
  expect(openedOutside).toEqual(['https://ads.example/']);
});

test('a remote viewer’s click is offered to the viewer and never counts as the person’s', async () => {
  const offered: unknown[] = [];
  const remote = {
    isControlled: () => true,
    offerUrl: (...facts: unknown[]) => void offered.push(facts),
  };
  const { site, openedOutside, view } = await setup({ remote });
  site.input('mouseDown', { isInjected: true });
  await site.navigate('https://news.example/');
  site.openWindow('https://chat.example/call');
  expect(offered).toEqual([
    ['a', 'https://news.example/', 'external'],
    ['a', 'https://chat.example/call', 'popup'],
  ]);
  expect([openedOutside.length, view.input.gestureAt]).toEqual([0, null]);
});

test('a late echo of injected scrolling is not the person’s either', async () => {
  const { site, view, timers } = await setup();
  site.input('mouseWheel', { isInjected: true });
  timers.advance(900);
  site.input('mouseWheel');
  expect(view.input.localAt).toBeNull();
  site.input('mouseWheel');
  expect(view.input.localAt).toBe(timers.monotonicMs());
});

test('learns the host that the service’s own address leads to', async () => {
  const { view, host } = await setup({ definitions: [testDefinition({ allowedHosts: [] })] });
  expect(view.allowedHosts).toEqual(['chat.example']);
  const { page } = view;
  host.drive.page(page);
  view.document.navUrl = 'https://chat.example/';
  expect(host.drive.page(page).redirect('https://www.chat.example/')).toBe(true);
  expect(view.allowedHosts).toEqual(['chat.example', 'www.chat.example']);
  expect(host.drive.page(page).redirect('file:///etc/passwd')).toBe(false);
});
