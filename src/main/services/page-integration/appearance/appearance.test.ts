/*
 * Checks the appearance hook against a host in memory, with timers that the test moves by hand.
 * `setup` opens one service with a starting appearance and hands back its page, the collected
 * warnings and a `change` that reports how many documents were loaded because of it. The tests
 * then compare that number with the styles, scripts, debugger state and languages found on the
 * page, which shows what changes in place and what needs a reload.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { ServiceAppearance } from '../../../../shared/services/service';
import { DEFAULT_SERVICE_APPEARANCE } from '../../../../shared/services/service-options';
import { createTestTimers, createTestViews, testService } from '../../../../testing/fixtures/test-views';
import { createMemoryHost } from '../../../../testing/memory-host/memory-host';
import { nullLogger } from '../../../base/logging/logger';
import { createSharedDebugger } from '../debugger/shared-debugger';
import { createAppearance } from './appearance';

async function setup(appearance: Partial<ServiceAppearance>) {
  const host = createMemoryHost();
  const warnings: string[] = [];
  const log = { ...nullLogger, warn: (text: string) => void warnings.push(text) };
  const timers = createTestTimers();
  const { viewHook } = createAppearance({
    // `opened` is declared further down and needs the hook that is made here. Reading it only at
    // the call breaks the circle.
    isOwnPage: (id, address) => opened.views.addresses.isOwnPage(id, address),
    pageDebugger: createSharedDebugger({ timers, log }),
    timers,
    log,
  });
  // Changes lie over the appearance given to `setup`, not over the last change. So `change({})`
  // brings the starting appearance back.
  const full = (changes: Partial<ServiceAppearance>) => ({
    appearance: { ...DEFAULT_SERVICE_APPEARANCE, ...appearance, ...changes },
  });
  const opened = createTestViews(host, { services: [testService('a', full({}))], hooks: [viewHook] });
  const { page } = await opened.open();
  const drive = host.drive.page(page);
  return {
    ...opened,
    page,
    drive,
    warnings,
    /** What the page went through because of it. */
    async change(changes: Partial<ServiceAppearance>) {
      let loads = 0;
      // Listens only while the change is carried out, so the first load and a test's own
      // navigation are not counted.
      const stop = page.onCommitted(() => loads++);
      await opened.change('a', full(changes));
      // Moving the clock by nothing lets work that is already waiting finish before the result is
      // read.
      await opened.timers.advanceAsync(0);
      stop();
      return { loads };
    },
    // Takes the user's rule out of the layer that is wrapped around it, so tests compare
    // `p{color:red}` and not the whole sheet.
    styles: () => [...drive.styles.values()].map((style) => /p\{.*\}/.exec(style)?.[0]),
    scripts: () => drive.ranCode.filter(({ code }) => code.includes('mine(')).length,
  };
}

test('a style changes in the open page, and stays off other sites', async () => {
  const { change, styles, page, timers } = await setup({ customCss: 'p{color:red}' });
  assert.deepEqual(styles(), ['p{color:red}']);
  assert.deepEqual([await change({ customCss: 'p{color:blue}' }), styles()], [{ loads: 0 }, ['p{color:blue}']]);
  await change({ customCss: '' });
  assert.deepEqual(styles(), []);
  // Puts the red style back first. Otherwise the empty list after the navigation would prove
  // nothing about the other site.
  await change({});
  await page.load('https://other.example/');
  await timers.advanceAsync(0);
  assert.deepEqual([page.url, styles()], ['https://other.example/', []]);
});

test('a style that changes while the next document is on its way is there once', async () => {
  const { change, styles, page } = await setup({ customCss: 'p{color:red}' });
  // Deliberately not awaited: the change has to arrive while the reload is under way. A style
  // meant for the old document must not end up beside the same one in the new document.
  page.reload();
  await change({ customCss: 'p{color:blue}' });
  assert.deepEqual(styles(), ['p{color:blue}']);
  await change({ customCss: '' });
  assert.deepEqual(styles(), []);
});

test('a style that cannot be taken away does not keep the next one out', async () => {
  const { change, styles, page, warnings } = await setup({ customCss: 'p{color:red}' });
  // With removal failing, the red style stays and the blue one is added after it, where it
  // overrules the red. The failure costs one warning.
  page.removeStyle = async () => {
    throw new Error('gone');
  };
  await change({ customCss: 'p{color:blue}' });
  assert.deepEqual([styles(), warnings.length], [['p{color:red}', 'p{color:blue}'], 1]);
});

test('a script runs in each document of the service, and at once when it is changed', async () => {
  const { change, scripts, page } = await setup({ customJs: 'mine(1)' });
  assert.equal(scripts(), 1);
  // The changed script loads the page once, and the new document runs it once, so the count goes
  // from 1 to 2.
  assert.deepEqual([await change({ customJs: 'mine(2)' }), scripts()], [{ loads: 1 }, 2]);
  await page.load('https://other.example/');
  assert.equal(scripts(), 2);
});

test('the page turns dark and back while it is open', async () => {
  const { change, page } = await setup({});
  // The debugger is attached only as long as the page is forced dark, and neither direction loads
  // the page again.
  assert.deepEqual([await change({ forceDark: true }), page.debugger.isAttached], [{ loads: 0 }, true]);
  assert.deepEqual([await change({ forceDark: false }), page.debugger.isAttached], [{ loads: 0 }, false]);
});

test('all requests ask for the languages that the user chose, the favourite first', async () => {
  const { change, page, warnings } = await setup({ acceptLanguage: 'en;q=0.5, fr;q=0, id' });
  // `id` has no weight and counts as 1, so it goes before `en` with 0.5. A weight of 0 means "not
  // wanted", so `fr` drops out.
  assert.deepEqual(page.session.languages, ['id', 'en']);
  assert.deepEqual([await change({ acceptLanguage: 'de' }), page.session.languages], [{ loads: 1 }, ['de']]);
  await change({ acceptLanguage: 'not a language' });
  // A text that cannot be read clears the choice instead of keeping `de`, and is warned about
  // once.
  assert.deepEqual([page.session.languages, warnings.length], [[], 1]);
});
