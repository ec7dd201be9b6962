import { expect, test } from 'vitest';
import { createPageCursor, type PageCursorDeps } from './page-cursor';

const [TOP, EDITOR] = ['top', 'editor'];

test('a loan that begins while the cursor is on its way back into a frame does not keep it from there', async () => {
  const returnedTo: string[] = [];
  const cursor = createPageCursor({
    frames: {
      mainFrameId: TOP,
      find: (id) => ({ nodeId: id }) as ReturnType<PageCursorDeps['frames']['find']>,
      targetOf: () => null,
      findFocused: async () => null,
      ask: async () => true, // its top frame has the focus, in no field
    },
    messages: {
      keepCursor: async () => false,
      returnCursor(frameId) {
        returnedTo.push(frameId);
        return null;
      },
    },
    isOwner: () => true,
  });
  cursor.noteMove({ isOn: true, hadCursor: false, frameId: EDITOR });
  cursor.noteMove({ isOn: false, hadCursor: true, frameId: EDITOR }); // a menu opens, and closes
  await cursor.keep();
  await cursor.bringAfterLoan();
  expect(returnedTo).toEqual([EDITOR]);
});
