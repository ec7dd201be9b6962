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
  /** The person's keys are for this page. It may hear late that it had the focus for a moment. */
  isOwner: () => boolean;
};
export type FocusMove = Extract<Observation, { type: 'focus' }>['facts'] & { frameId: string };

export function createPageCursor({ frames, messages, isOwner }: PageCursorDeps) {
  let focusedFrame: string | null = null;
  let leftFrame: string | null = null;
  let latestReturn: Promise<unknown> = Promise.resolve();

  const isAwaited = () => leftFrame !== null && focusedFrame === frames.mainFrameId && isOwner();

  /** Unless the page has put it elsewhere. */
  async function bringBack() {
    const isFree = await frames.ask('document.activeElement === document.body');
    if (isFree && isAwaited()) await messages.returnCursor(leftFrame!);
  }

  return Object.freeze({
    /** Answers whether a frame of the page has the focus now. */
    noteMove({ isOn, hadCursor, frameId }: FocusMove): boolean {
      if (isOn) focusedFrame = frameId;
      else if (focusedFrame === frameId) focusedFrame = null;
      if (hadCursor) leftFrame = frameId === frames.mainFrameId ? null : frameId; // the top one's comes back by itself
      if (isAwaited()) latestReturn = bringBack().catch(() => {});
      return focusedFrame !== null && frames.find(focusedFrame) !== null;
    },
    /** The person goes on in the page: where the cursor is now, it stays. */
    noteInput(type: InputType, frameId: string) {
      const isInField = type === 'keyDown' && frameId !== frames.mainFrameId;
      if (isInField || type === 'mouseDown' || type === 'touchStart') leftFrame = null;
    },
    /** The person goes on elsewhere in the page. */
    forget() {
      leftFrame = null;
    },
    whenBack: () => latestReturn,
  });
}
