// Ten services in which nothing happens, after the first minute, in which a browser still tidies up.
import type { Figure } from './figure';
import { weigh } from './weigh';

export async function measure(): Promise<Figure[]> {
  const { processor, memory } = await weigh({ pages: Array(10).fill('still'), settleSeconds: 60, seconds: 60 });
  return [
    { name: 'processor with 10 still pages', ...processor, aim: '1 % more' },
    { name: 'private memory with them', ...memory, aim: '1.25 times' },
  ];
}
