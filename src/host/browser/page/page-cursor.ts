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

/** The person's keys wait meanwhile, for a page that hangs not longer. */
const ANSWER_LIMIT_MS = 250;
/** Until the top frame hears that it has the focus, the element of the frame inside seems to have it. */
const IS_IN_NO_FIELD = `(({ body, activeElement }) =>
  !activeElement || activeElement === body || 'contentWindow' in activeElement)(document)`;

export function createPageCursor({ frames, messages, isOwner }: PageCursorDeps) {
  let focusedFrame: string | null = null;
  /** The top frame can tell late that it had the focus for a moment: then this one still has it. */
  let frameBefore: string | null = null;
  /** Where the cursor was when the page noticed that it was left. */
  let leftFrame: string | null = null;
  /** Where the cursor is during a loan of the keyboard, which the page may not notice. */
  let keptFrame: string | null = null;
  let isOnLoan = false;
  /** Of times that somebody put the cursor elsewhere. Whoever waits for a page compares it. */
  let choices = 0;
  let latestReturn: Promise<unknown> = Promise.resolve();

  const isInside = (frameId: string | null): frameId is string =>
    frameId !== null && frameId !== frames.mainFrameId && frames.find(frameId) !== null;
  /** A page tells late that the cursor is back in a frame. */
  const findFrame = () => [focusedFrame, keptFrame].find(isInside) ?? null;
  /** To which it comes back. */
  const findHome = () => keptFrame ?? leftFrame;

  /** Unless the page has put it elsewhere. Answers whether it is there. */
  async function bringTo(frameId: string | null, isWanted = isOwner): Promise<boolean> {
    const choice = choices;
    if (!isInside(frameId) || !(await frames.ask(IS_IN_NO_FIELD))) return false;
    if (choice !== choices || !isWanted()) return false;
    await messages.returnCursor(frameId);
    return choice === choices;
  }

  async function keep() {
    isOnLoan = true;
    const choice = choices;
    const frameId = findFrame();
    const isThere = frameId !== null && (await messages.keepCursor(frameId));
    if (choice !== choices) return;
    keptFrame = isThere ? frameId : null;
    if (isThere) leftFrame = frameId; // an open menu gives the focus back by itself
  }

  async function bringForLoan() {
    const frameId = findHome();
    keptFrame = (await bringTo(frameId, () => true)) ? frameId : null;
  }

  async function inTime(work: Promise<unknown>) {
    const done = work.catch(() => {}); // the page has gone
    await waitAtMost(ANSWER_LIMIT_MS, done);
  }

  return Object.freeze({
    /** Answers whether a frame of the page has the focus now. */
    noteMove({ isOn, hadCursor, frameId }: FocusMove): boolean {
      if (isOn) {
        frameBefore = frameId === frames.mainFrameId ? focusedFrame : null;
        focusedFrame = frameId;
      } else {
        if (frameBefore === frameId) frameBefore = null;
        if (focusedFrame === frameId) focusedFrame = frameBefore;
      }
      if (hadCursor) leftFrame = frameId === frames.mainFrameId ? null : frameId; // the top one's comes back by itself
      const isAwaited = findHome() !== null && focusedFrame === frames.mainFrameId && isOwner();
      if (isAwaited) latestReturn = bringTo(findHome()).catch(() => {});
      return focusedFrame !== null && frames.find(focusedFrame) !== null;
    },
    /** The person goes on in the page: where the cursor is now, it stays. */
    noteInput(type: InputType, frameId: string) {
      const isPointed = type === 'mouseDown' || type === 'touchStart';
      if (isPointed) choices++;
      // A click from just before a loan is told during it.
      if (isPointed && isOnLoan) keptFrame = frameId;
      else if (isPointed || (type === 'keyDown' && frameId !== keptFrame)) keptFrame = null;
      if (isPointed || (type === 'keyDown' && frameId !== frames.mainFrameId)) leftFrame = null;
    },
    /** The person goes on elsewhere in the page. */
    forget() {
      choices++;
      leftFrame = keptFrame = null;
    },
    /** The page has been left during a loan, and did not notice. */
    noteLeave() {
      if (isInside(focusedFrame)) leftFrame = focusedFrame;
    },
    /** To where it was when the person left the page. */
    bringBack: () => inTime(bringTo(leftFrame)),
    /** Before a loan of the keyboard, in the page that lends it and in the one that borrows it. */
    keep: () => inTime(keep()),
    /** In the page that borrows it. */
    bringForLoan: () => inTime(bringForLoan()),
    /** After the loan, in the page that has lent it. */
    bringAfterLoan: () => inTime(bringTo(keptFrame)),
    /** The page notices again where the focus goes, and will tell if it leaves the frame. */
    endLoans() {
      if (isOwner() && isInside(focusedFrame)) leftFrame = null;
      keptFrame = null;
      isOnLoan = false;
    },
    /** Of the frame in which it stands. */
    get target() {
      return frames.targetOf(findFrame() ?? frames.mainFrameId);
    },
    whenBack: () => latestReturn,
  });
}
