// Five busy chats that nobody looks at, beside five such tabs in the background.
import type { Figure } from './figure';
import { weigh } from './weigh';

export async function measure(): Promise<Figure[]> {
  const { processor, memory } = await weigh({
    pages: ['still', ...Array(5).fill('busy')],
    settleSeconds: 20,
    seconds: 30,
  });
  return [
    { name: 'processor with 5 hidden busy pages', ...processor, aim: '1.5 times' },
    { name: 'private memory with them', ...memory, aim: '1.2 times' },
  ];
}
