// Brings the cursor back to where it was. When a page gets the focus again, the browser gives it to the top frame alone,
// and many editors lie in a frame inside.
import type { InputType } from '../../api';
import type { Observation } from '../../in-page/page-wire';
import { waitAtMost } from '../../wait-at-most';
import {
  type CursorEvent,
  type FrameFacts,
  findFrame,
  findHome,
  isPointed,
  NO_PLACE,
  resolveNextPlace,
} from './cursor-place';
import type { PageFrames } from './page-frames';
import type { PageMessages } from './page-messages';

export type PageCursor = ReturnType<typeof createPageCursor>;
export type PageCursorDeps = {
  frames: Pick<PageFrames, 'ask' | 'find' | 'findFocused' | 'targetOf' | 'mainFrameId'>;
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
  const facts: FrameFacts = {
    isTop: (frameId) => frameId === frames.mainFrameId,
    isInside: (frameId): frameId is string =>
      frameId !== null && frameId !== frames.mainFrameId && frames.find(frameId) !== null,
  };
  let place = NO_PLACE;
  /** Of times that somebody put the cursor elsewhere. Whoever waits for a page compares it. */
  let choices = 0;
  let latestReturn: Promise<unknown> = Promise.resolve();

  function note(event: CursorEvent) {
    if (event.type === 'chosen' || (event.type === 'input' && isPointed(event.input))) choices++;
    place = resolveNextPlace(place, event, facts);
  }

  /** Unless the page has put it elsewhere. Answers whether it is there. */
  async function bringTo(frameId: string | null, isWanted = isOwner): Promise<boolean> {
    const choice = choices;
    if (!facts.isInside(frameId) || !(await frames.ask(IS_IN_NO_FIELD))) return false;
    if (choice !== choices || !isWanted()) return false;
    await messages.returnCursor(frameId);
    return choice === choices;
  }

  async function keep() {
    note({ type: 'loanBegun' });
    const choice = choices;
    const frameId = findFrame(place, facts);
    const isThere = frameId !== null && (await messages.keepCursor(frameId));
    if (choice === choices) note({ type: 'kept', frameId: isThere ? frameId : null });
  }

  async function bringForLoan() {
    const frameId = findHome(place);
    note({ type: 'brought', frameId: (await bringTo(frameId, () => true)) ? frameId : null });
  }

  async function inTime(work: Promise<unknown>) {
    const done = work.catch(() => {}); // the page has gone
    await waitAtMost(ANSWER_LIMIT_MS, done);
  }

  return Object.freeze({
    /** Answers whether a frame of the page has the focus now. */
    noteMove(move: FocusMove): boolean {
      note({ type: 'moved', ...move });
      const isAwaited = findHome(place) !== null && place.focused === frames.mainFrameId && isOwner();
      if (isAwaited) latestReturn = bringTo(findHome(place)).catch(() => {});
      return place.focused !== null && frames.find(place.focused) !== null;
    },
    noteInput: (input: InputType, frameId: string) => note({ type: 'input', input, frameId }),
    forget: () => note({ type: 'chosen' }),
    noteLeave: () => note({ type: 'leftUnnoticed' }),
    /** The frame into which the page has put the cursor itself, before anybody came. To be asked before the page gets the focus. */
    findFirst: () => (place === NO_PLACE ? frames.findFocused() : Promise.resolve(null)),
    /** To where it was when the person left the page. */
    bringBack: (first: string | null) => inTime(bringTo(place.left ?? first)),
    /** Before a loan of the keyboard, in the page that lends it and in the one that borrows it. */
    keep: () => inTime(keep()),
    /** In the page that borrows it. */
    bringForLoan: () => inTime(bringForLoan()),
    /** After the loan, in the page that has lent it. */
    bringAfterLoan: () => inTime(bringTo(findHome(place))), // a loan can begin while it is on its way there
    endLoans: () => note({ type: 'loansEnded', isOwner: isOwner() }),
    /** Of the frame in which it stands. */
    get target() {
      return frames.targetOf(findFrame(place, facts) ?? frames.mainFrameId);
    },
    whenBack: () => latestReturn,
  });
}
