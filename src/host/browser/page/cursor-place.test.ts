/*
 * Plays short stories of focus, input and loan events through `resolveNextPlace`, starting from
 * `NO_PLACE`. Each case then compares two answers: the frame that has the cursor now, and the one
 * it comes back to. The small builders below keep a story readable as one line.
 */
import { expect, test } from 'vitest';
import { type CursorEvent, findFrame, findHome, NO_PLACE, resolveNextPlace } from './cursor-place';

/**
 * A page with a top frame and two inner ones. Null and the top frame are not inside, so
 * `findFrame` gives null for them.
 */
const facts = {
  isTop: (frameId: string) => frameId === 'top',
  isInside: (frameId: string | null): frameId is string => frameId === 'editor' || frameId === 'other',
};
const on = (frameId: string): CursorEvent => ({ type: 'moved', isOn: true, hadCursor: false, frameId });
/**
 * `hadCursor` decides whether leaving is remembered: with it an inner frame becomes `left`, and
 * the top frame clears `left`. Without it `left` stays as it was.
 */
const off = (frameId: string, hadCursor = false): CursorEvent => ({ type: 'moved', isOn: false, hadCursor, frameId });
const click = (frameId: string): CursorEvent => ({ type: 'input', input: 'mouseDown', frameId });
const key = (frameId: string): CursorEvent => ({ type: 'input', input: 'keyDown', frameId });
const kept = (frameId: string | null): CursorEvent => ({ type: 'kept', frameId });
const loan: CursorEvent = { type: 'loanBegun' };
const ended: CursorEvent = { type: 'loansEnded', isOwner: true };

/** What happened, in which frame the cursor is then, and to which it comes back. */
const cases: Array<[string, CursorEvent[], string | null, string | null]> = [
  ['the person leaves a framed editor', [on('editor'), off('editor', true)], null, 'editor'],
  ['they leave a field of the page itself', [on('top'), off('top', true)], null, null],
  ['the page tells late that its top frame had the focus', [on('editor'), on('top'), off('top')], 'editor', null],
  ['the editor had left before that', [on('editor'), on('top'), off('editor'), off('top')], null, null],
  ['back in the page, they click elsewhere', [on('editor'), off('editor', true), on('top'), click('top')], null, null],
  ['a key in the top frame is no choice', [off('editor', true), key('top')], null, 'editor'],
  ['they write on in the editor', [off('editor', true), on('editor'), key('editor')], 'editor', null],
  ['a loan begins while they write', [on('editor'), loan, kept('editor'), off('editor')], 'editor', 'editor'],
  ['they click into another frame just then', [on('editor'), loan, kept('editor'), click('other')], 'editor', 'other'],
  ['a key of theirs in another frame', [loan, kept('editor'), key('other')], null, null],
  ['the loan is over, and they are still there', [on('editor'), loan, kept('editor'), ended], 'editor', null],
  [
    'it is over after they had left the page',
    [loan, kept('editor'), { ...ended, isOwner: false } as CursorEvent],
    null,
    'editor',
  ],
  ['they leave during a loan', [on('editor'), loan, { type: 'leftUnnoticed' }, ended, off('editor')], null, null],
  ['a search has found something', [off('editor', true), { type: 'chosen' }], null, null],
];
for (const [name, events, frame, home] of cases) {
  test(`the cursor after this: ${name}`, () => {
    // For the click into another frame during a loan, `kept` goes from "editor" to "other" and
    // `left` is cleared, while `focused` is still "editor" because no move has been told. That
    // gives "editor" now and "other" to come back to.
    const place = events.reduce((last, event) => resolveNextPlace(last, event, facts), NO_PLACE);
    expect([findFrame(place, facts), findHome(place)]).toEqual([frame, home]);
  });
}
