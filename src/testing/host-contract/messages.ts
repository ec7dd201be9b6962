import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { PageMessage } from '../../host/api';
import { type ContractDesk, openView, until } from './desk';

export function testMessages(desk: () => ContractDesk) {
  test('messages arrive as they were sent, in order, with a sender that the host names', async () => {
    const { page, close } = openView(desk(), 'persist:messages');
    const { first } = desk().sites;
    await page.load(`${first}/next`);
    const messages: PageMessage[] = [];
    const end = page.onMessage('news', (message) => void messages.push(message));
    const record = { kept: null, missing: undefined, bytes: new Uint8Array([1, 2, 255]), $: 'plain' };
    await desk().act(page).message('news', 1, undefined, null, record);
    await desk().act(page).message('news', 2);
    await until(() => messages.length === 2, 'both messages');
    const [message, second] = messages;
    assert.deepEqual(message?.arguments, [1, undefined, null, record]);
    assert.deepEqual(second?.arguments, [2]);
    assert.ok(message?.page === page && message.frame === page.mainFrame && message.isTopFrame);
    assert.deepEqual([message?.url, message?.origin], [`${first}/next`, first]);

    end();
    await desk().act(page).message('news', 3);
    for (let count = 0; count < 5; count++) page.send('push', { count, missing: undefined });
    const received = () => desk().act(page).received('push');
    await until(async () => (await received()).length === 5, 'all that was sent');
    assert.deepEqual(
      await received(),
      [0, 1, 2, 3, 4].map((count) => ({ count, missing: undefined })),
    );
    assert.equal(messages.length, 2);
    close();
  });

  test('requests are answered, or fail with the text of the error', async () => {
    const { page, close } = openView(desk(), 'persist:messages');
    await page.load(`${desk().sites.first}/`);
    const act = desk().act(page);
    page.handleRequest('double', async ({ arguments: [number] }) => Number(number) * 2);
    const end = page.handleRequest('fail', () => {
      throw new Error('not today');
    });
    assert.equal(await act.request('double', 21), 42);
    await assert.rejects(act.request('fail'), /^Error: not today$/);
    end();
    await assert.rejects(act.request('fail'), /No handler registered/);
    close();
  });

  test('a question holds the page until the answer is there; a failed one is null', async () => {
    const { page, close } = openView(desk(), 'persist:messages');
    await page.load(`${desk().sites.first}/`);
    const act = desk().act(page);
    page.handleQuestion('slow', async ({ arguments: words }) => {
      await new Promise((resolve) => setTimeout(resolve, 50));
      return { words };
    });
    page.handleQuestion('broken', () => {
      throw new Error('expected: this test breaks it');
    });
    assert.deepEqual(await act.question('slow', 'a', undefined), { words: ['a', undefined] });
    assert.equal(await act.question('broken'), null);
    assert.equal(await act.question('unknown'), null);
    close();
  });
}
