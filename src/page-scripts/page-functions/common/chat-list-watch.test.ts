// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import type { ChatListReading, ChatListWait } from '../../../shared/assistant/page-operations';
import { chatListOperations } from './chat-list-watch';

test('a waiting call hears of a change, and of none only what it does not know', async () => {
  document.body.innerHTML = '<ul><li>Ana</li></ul>';
  const list = document.querySelector('ul')!;
  const { chatList } = chatListOperations({
    root: () => list,
    rows: () => [],
    attributes: [],
    read: (_limit, gen) => ({ gen, title: list.textContent }) as ChatListReading,
  });
  const ask = (wait: Partial<ChatListWait>) => chatList({ limit: 9, wait: { ms: 20, gen: 0, settleMs: 1, ...wait } });

  expect(await ask({ gen: -1, isKnown: true })).toEqual({ gen: 0, title: 'Ana' });
  expect(await ask({})).toEqual({ gen: 0, title: 'Ana' });
  expect(await ask({ isKnown: true })).toEqual({ unchanged: true });
  const waiting = ask({ ms: 5_000, isKnown: true });
  list.append(' Budi');
  expect(await waiting).toEqual({ gen: 1, title: 'Ana Budi' });
});
