import { expect, test } from 'vitest';
import { createReturnCover } from './return-cover';

test('a window is uncovered and can be covered again, whatever fails meanwhile', async () => {
  let covers = 0;
  let covered = 0;
  let failing = '';
  const step = (name: string) => async () => {
    if (name === failing) throw new Error(name);
  };
  const coverUntilDrawn = createReturnCover({
    os: {
      isSeen: async () => false,
      async cover() {
        await step('cover')();
        covers++;
        covered++;
        return () => void covered--;
      },
      whenRestored: step('restored'),
    },
    shell: { call: step('frame') as never },
  });
  for (failing of ['cover', 'restored', 'frame', 'drawn', '']) {
    await coverUntilDrawn({ whenDrawn: step('drawn') }).catch(() => {});
    expect([failing, covered]).toEqual([failing, 0]);
  }
  expect(covers).toBe(4);
});
