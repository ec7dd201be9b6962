import assert from 'node:assert/strict';
import { afterEach, test, vi } from 'vitest';
import type { PageHost } from '../../shared/services/page-host';
import { createPageChannel } from './page-channel';

afterEach(() => void vi.unstubAllGlobals());

test('offers what first scripts are promised, and leaves no way to the core behind', async () => {
  const sent: unknown[][] = [];
  const asked: string[] = [];
  vi.stubGlobal('toCore', (text: string) => sent.push(JSON.parse(text)));
  vi.stubGlobal('prompt', (text: string) => {
    asked.push(text);
    return '{"answer":{"$":"undefined"}}';
  });
  const options = { binding: 'toCore', receiver: 'take', secret: 'secret-', isOwnPage: false };
  const host: PageHost = createPageChannel(options).pageHost;
  const { take, toCore } = globalThis as unknown as { take(messages: unknown[]): void; toCore: unknown };
  assert.equal(toCore, undefined);

  assert.deepEqual(host.ask('name', [1]), { answer: undefined });
  const question = sent.pop();
  const id = question?.[3];
  assert.deepEqual([asked, question], [[`secret-${id}`], ['question', 'name', [1], id]]);
  const answer = host.request('double', [2]);
  take([['answer', sent.pop()?.[3], true, 4]]);
  assert.equal(await answer, 4);
  const heard: unknown[] = [];
  const end = host.onMessage('news', (payload) => heard.push(payload));
  take([
    ['message', 'news', 'a'],
    ['message', 'other', 'b'],
  ]);
  end();
  take([['message', 'news', 'c']]);
  assert.deepEqual(heard, ['a']);
});
