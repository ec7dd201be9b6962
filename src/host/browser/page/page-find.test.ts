import { expect, test } from 'vitest';
import { resolveNext } from './page-find';

const frame = (matches: number, active = -1, firstVisible = 0) => ({ matches, active, firstVisible });
const cases: Array<[string, Parameters<typeof resolveNext>[0], boolean, number]> = [
  ['nothing was found', [frame(0), frame(0)], true, -1],
  ['a new search begins where the reader is', [frame(5, -1, 3), frame(2)], true, 3],
  ['only an embedded frame has the text', [frame(0), frame(0), frame(2)], true, 0],
  ['from one frame into the next that has any', [frame(2, 1), frame(0), frame(2)], true, 2],
  ['back into the frame before', [frame(2), frame(2, 0)], false, 1],
  ['after the last comes the first', [frame(2), frame(2, 1)], true, 0],
  ['before the first comes the last', [frame(2, 0), frame(2)], false, 3],
];
for (const [name, found, isForward, next] of cases) {
  test(name, () => expect(resolveNext(found, isForward)).toBe(next));
}
