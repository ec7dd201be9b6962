// Brings the cursor back to where it was. When a page gets the focus again, the browser gives it to the top frame alone,
// and many editors lie in a frame inside.
import type { InputType } from '../../api';
import type { Observation } from '../../in-page/page-wire';
import { waitAtMost } from '../../wait-at-most';
import type { PageFrames } from './page-frames';
import type { PageMessages } from './page-messages';

export type PageCursor = ReturnType<typeof createPageCursor>;
export type PageCursorDeps = {
  frames: Pick<PageFrames, 'ask' | 'find' | 'targetOf' | 'mainFrameId'>;
  messages: Pick<PageMessages, 'keepCursor' | 'returnCursor'>;
  /** The person's keys are for this page. It may hear late that it had the focus for a moment. */
  isOwner: () => boolean;
};
export type FocusMove = Extract<Observation, { type: 'focus' }>['facts'] & { frameId: string };

/** The keys wait meanwhile, for a page that hangs not longer. */
const ANSWER_LIMIT_MS = 250;
/** Until the top frame hears that it has the focus, the element of the frame inside seems to have it. */
const IS_IN_NO_FIELD = `(({ body, activeElement }) =>
  !activeElement || activeElement === body || 'contentWindow' in activeElement)(document)`;

export function createPageCursor({ frames, messages, isOwner }: PageCursorDeps) {
  let focusedFrame: string | null = null;
  /** Where the person left the page, as far as it has noticed that. */
  let leftFrame: string | null = null;
  /** Where the cursor was when the focus went elsewhere for a moment. */
  let keptFrame: string | null = null;
  let latestReturn: Promise<unknown> = Promise.resolve();

  const isInside = (frameId: string | null): frameId is string =>
    frameId !== null && frameId !== frames.mainFrameId && frames.find(frameId) !== null;
  const isAwaited = () => leftFrame !== null && focusedFrame === frames.mainFrameId && isOwner();
  /** That the cursor is back there may be no news yet. */
  const findFrame = () => (isInside(focusedFrame) ? focusedFrame : keptFrame);

  /** Unless the page has put it elsewhere. */
  async function bringTo(frameId: string | null) {
    if (isInside(frameId) && (await frames.ask(IS_IN_NO_FIELD))) await messages.returnCursor(frameId);
  }

  async function keep() {
    const frameId = findFrame();
    keptFrame = isInside(frameId) && (await messages.keepCursor(frameId)) ? frameId : null;
    leftFrame = keptFrame ?? leftFrame;
  }

  const inTime = (work: Promise<unknown>) =>
    waitAtMost(
      ANSWER_LIMIT_MS,
      work.catch(() => {}),
    );

  return Object.freeze({
    /** Answers whether a frame of the page has the focus now. */
    noteMove({ isOn, hadCursor, frameId }: FocusMove): boolean {
      if (isOn) focusedFrame = frameId;
      else if (focusedFrame === frameId) focusedFrame = null;
      if (hadCursor) leftFrame = frameId === frames.mainFrameId ? null : frameId; // the top one's comes back by itself
      if (isAwaited()) latestReturn = bringTo(leftFrame).catch(() => {});
      return focusedFrame !== null && frames.find(focusedFrame) !== null;
    },
    /** The person goes on in the page: where the cursor is now, it stays. */
    noteInput(type: InputType, frameId: string) {
      const isPointed = type === 'mouseDown' || type === 'touchStart';
      if (isPointed) keptFrame = null;
      if (isPointed || (type === 'keyDown' && frameId !== frames.mainFrameId)) leftFrame = null;
    },
    /** The person goes on elsewhere in the page. */
    forget() {
      leftFrame = null;
    },
    /** The person has left the page, and it has not noticed that. */
    noteLeave() {
      leftFrame = findFrame() ?? leftFrame;
    },
    /** Before the focus goes elsewhere for a moment, which the page may not notice. */
    keep: () => inTime(keep()),
    bringBack: () => inTime(bringTo(keptFrame ?? leftFrame)),
    /** Of the frame in which it stands. */
    get target() {
      const frameId = findFrame() ?? leftFrame;
      return frames.targetOf(isInside(frameId) ? frameId : frames.mainFrameId);
    },
    whenBack: () => latestReturn,
  });
}
