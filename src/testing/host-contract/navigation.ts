import assert from 'node:assert/strict';
import { test } from 'vitest';
import { type ContractDesk, openView, until } from './desk';

export function testNavigation(desk: () => ContractDesk) {
  test('a load is told in the promised order, and every read is up to date by then', async () => {
    const { page, events, close } = openView(desk(), 'persist:navigation');
    const { first } = desk().sites;
    const seen: unknown[] = [];
    page.onCommitted(({ url }) => seen.push([url === page.url, page.isLoadingMainFrame, page.canGoBack]));
    page.onNavigatedInPage(() => seen.push([page.url, page.canGoBack]));
    await page.load(`${first}/`);
    await until(() => events.includes('stopped'), 'the end of the load');
    assert.deepEqual(events.splice(0), ['started', 'committed', 'ready', 'finished', 'stopped']);
    assert.deepEqual([page.url, page.title, page.isLoadingMainFrame], [`${first}/`, 'home', false]);

    await page.load(`${first}/next`);
    await until(() => events.includes('stopped'), 'the end of the second load');
    await desk().act(page).pushAddress(`${first}/other`);
    await until(() => events.includes('in page'), 'the new address');
    assert.deepEqual(seen, [
      [true, true, false],
      [true, true, true],
      [`${first}/other`, true],
    ]);
    close();
  });

  test('only a page that leaves by itself is asked for, and one refusal keeps it where it is', async () => {
    const { page, events, close } = openView(desk(), 'persist:navigation');
    const { first, second } = desk().sites;
    const asked: string[] = [];
    page.mayNavigate(({ address }) => void asked.push(address));
    page.mayNavigate((question) => question.address === `${second}/other` && question.prevent());
    await page.load(`${first}/`);
    assert.deepEqual(asked, []);
    await until(() => events.includes('stopped'), 'the end of the load');

    events.length = 0;
    await desk().act(page).navigate(`${second}/other`);
    await until(() => asked.length === 1, 'the question');
    await new Promise((resolve) => setTimeout(resolve, 50));
    assert.equal(page.url, `${first}/`);
    assert.equal(events[0], 'started'); // it clears what the question then sets
    assert.ok(!events.includes('committed'));

    await desk().act(page).navigate(`${second}/next`);
    await until(() => page.url === `${second}/next`, 'the allowed address');
    assert.deepEqual(asked, [`${second}/other`, `${second}/next`]);
    close();
  });

  test('a load that fails says why, and commits nothing', async () => {
    const { page, events, close } = openView(desk(), 'persist:navigation');
    const failures: Array<{ code: number; description: string }> = [];
    page.onLoadFailed(({ code, description }) => failures.push({ code, description }));
    await assert.rejects(page.load(desk().brokenAddress));
    await until(() => events.includes('stopped'), 'the end of the load');
    assert.deepEqual(events, ['started', 'failed', 'stopped']);
    assert.deepEqual(failures, [{ code: -105, description: 'ERR_NAME_NOT_RESOLVED' }]);
    assert.equal(page.url, '');
    close();
  });

  test('a page that is gone can still be read, and takes no further commands', async () => {
    const { page, events, close } = openView(desk(), 'persist:navigation');
    await page.load(`${desk().sites.first}/`);
    const states: unknown[] = [];
    page.onDestroyed(() => states.push([page.isDestroyed, page.url]));
    page.close();
    page.close();
    page.send('anything', 1);
    page.reload();
    assert.deepEqual(states, [[true, '']]);
    assert.equal(events.filter((event) => event === 'destroyed').length, 1);
    close();
  });
}
