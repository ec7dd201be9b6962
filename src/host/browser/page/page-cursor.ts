// Brings the cursor back to where the person left it. When they return to a page, the browser gives the focus to its top
// frame alone, and many editors lie in a frame inside.
import type { InputType } from '../../api';
import type { Observation } from '../../in-page/page-wire';
import type { PageFrames } from './page-frames';
import type { PageMessages } from './page-messages';

export type PageCursor = ReturnType<typeof createPageCursor>;
export type PageCursorDeps = {
  frames: Pick<PageFrames, 'ask' | 'find' | 'mainFrameId'>;
  messages: Pick<PageMessages, 'returnCursor'>;
};
export type FocusMove = Extract<Observation, { type: 'focus' }>['facts'] & { frameId: string };

export function createPageCursor({ frames, messages }: PageCursorDeps) {
  let focusedFrame: string | null = null;
  let leftFrame: string | null = null;
  let latestReturn: Promise<unknown> = Promise.resolve();

  /** Unless the page has put it elsewhere. */
  async function bringBack() {
    const isFree = await frames.ask('document.activeElement === document.body');
    if (isFree && leftFrame !== null) await messages.returnCursor(leftFrame);
  }

  return Object.freeze({
    /** Answers whether a frame of the page has the focus now. */
    noteMove({ isOn, hadCursor, frameId }: FocusMove): boolean {
      if (isOn) focusedFrame = frameId;
      else if (focusedFrame === frameId) focusedFrame = null;
      if (hadCursor) leftFrame = frameId;
      if (leftFrame !== null && focusedFrame === frames.mainFrameId) latestReturn = bringBack().catch(() => {});
      return focusedFrame !== null && frames.find(focusedFrame) !== null;
    },
    /** The person goes on in the page: where the cursor is now, it stays. */
    noteInput(type: InputType, frameId: string) {
      const isInField = type === 'keyDown' && frameId !== frames.mainFrameId;
      if (isInField || type === 'mouseDown' || type === 'touchStart') leftFrame = null;
    },
    whenBack: () => latestReturn,
  });
}
