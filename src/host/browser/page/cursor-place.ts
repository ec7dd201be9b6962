// Where the cursor of a page is, and to which of its frames it comes back. `resolveNextPlace` alone says what follows on
// what: a page of several processes tells of its focus late, and in any order.
import type { InputType } from '../../api';

export type CursorPlace = Readonly<{
  /** The frame that has the focus, as far as the page has told. */
  focused: string | null;
  /** The top frame can tell late that it had the focus for a moment: then this one still has it. */
  focusedBefore: string | null;
  /** Where the cursor was when the page noticed that it was left. */
  left: string | null;
  /** Where it is during a loan of the keyboard, which the page may not notice. */
  kept: string | null;
  isOnLoan: boolean;
}>;
export type CursorEvent =
  | { type: 'moved'; isOn: boolean; hadCursor: boolean; frameId: string }
  /** The person goes on in the page: where the cursor is now, it stays. */
  | { type: 'input'; input: InputType; frameId: string }
  /** They go on elsewhere in the page. */
  | { type: 'chosen' }
  /** The page has been left during a loan, and did not notice. */
  | { type: 'leftUnnoticed' }
  | { type: 'loanBegun' }
  /** Null: in no frame that has a cursor. */
  | { type: 'kept' | 'brought'; frameId: string | null }
  /** The page notices again where the focus goes, and will tell if it leaves the frame. */
  | { type: 'loansEnded'; isOwner: boolean };
export type FrameFacts = {
  isTop: (frameId: string) => boolean;
  /** One of the page's frames, but not the top one, whose cursor comes back by itself. */
  isInside: (frameId: string | null) => frameId is string;
};

export const NO_PLACE: CursorPlace = Object.freeze({
  focused: null,
  focusedBefore: null,
  left: null,
  kept: null,
  isOnLoan: false,
});

export const isPointed = (input: InputType) => input === 'mouseDown' || input === 'touchStart';

/** Null: the top one, or none. A page tells late that the cursor is back in a frame. */
export const findFrame = ({ focused, kept }: CursorPlace, { isInside }: Pick<FrameFacts, 'isInside'>) =>
  [focused, kept].find(isInside) ?? null;
/** To which it comes back. */
export const findHome = ({ kept, left }: CursorPlace) => kept ?? left;

export function resolveNextPlace(place: CursorPlace, event: CursorEvent, { isTop, isInside }: FrameFacts): CursorPlace {
  const { focused, focusedBefore, left, kept } = place;
  switch (event.type) {
    case 'moved': {
      const { frameId } = event;
      const next = { ...place, left: event.hadCursor ? (isTop(frameId) ? null : frameId) : left };
      if (event.isOn) return { ...next, focused: frameId, focusedBefore: isTop(frameId) ? focused : null };
      const before = focusedBefore === frameId ? null : focusedBefore;
      return { ...next, focusedBefore: before, focused: focused === frameId ? before : focused };
    }
    case 'input': {
      const { frameId } = event;
      // A click from just before a loan is told during it.
      if (isPointed(event.input)) return { ...place, left: null, kept: place.isOnLoan ? frameId : null };
      if (event.input !== 'keyDown') return place;
      return { ...place, left: isTop(frameId) ? left : null, kept: frameId === kept ? kept : null };
    }
    case 'chosen':
      return { ...place, left: null, kept: null };
    case 'leftUnnoticed':
      return isInside(focused) ? { ...place, left: focused } : place;
    case 'loanBegun':
      return { ...place, isOnLoan: true };
    case 'kept': // an open menu gives the focus back by itself
      return { ...place, kept: event.frameId, left: event.frameId ?? left };
    case 'brought':
      return { ...place, kept: event.frameId };
    case 'loansEnded':
      return { ...place, left: event.isOwner && isInside(focused) ? null : left, kept: null, isOnLoan: false };
  }
}
