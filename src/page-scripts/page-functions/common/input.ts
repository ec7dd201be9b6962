// Made-up input: the only kind that reaches a page without the keyboard focus.
import { attempt } from '../../../shared/base/attempt';
import { norm, textOf } from './text';

const BUBBLING = { bubbles: true, cancelable: true, composed: true };
const KEY_CODES = { Enter: 13, Escape: 27 };

/** Goes to the button or link around the element, as a person's click would. */
export function click(element: Element) {
  const target = element.closest('a, button, [role="button"]') ?? element;
  for (const type of ['pointerdown', 'mousedown', 'pointerup', 'mouseup', 'click']) {
    const Kind = type.startsWith('pointer') ? PointerEvent : MouseEvent;
    target.dispatchEvent(new Kind(type, { ...BUBBLING, button: 0 }));
  }
}

export function pressKey(element: Element, key: keyof typeof KEY_CODES, shiftKey = false) {
  const facts = { ...BUBBLING, key, code: key, keyCode: KEY_CODES[key], which: KEY_CODES[key], shiftKey };
  for (const type of ['keydown', 'keyup']) element.dispatchEvent(new KeyboardEvent(type, facts));
}

function select(element: HTMLElement, isAll: boolean) {
  element.focus();
  const selection = getSelection();
  selection?.selectAllChildren(element);
  if (!isAll) selection?.collapseToEnd();
  // The browser tells this only later, and an editor with a model of its own would act on its old selection.
  document.dispatchEvent(new Event('selectionchange'));
}

export const selectAll = (element: HTMLElement) => select(element, true);
export const caretToEnd = (element: HTMLElement) => select(element, false);

export function announceInput(element: Element, inputType: 'deleteContentBackward' | 'insertLineBreak') {
  element.dispatchEvent(new InputEvent('beforeinput', { ...BUBBLING, inputType }));
}

/** Raises `input`, but no `beforeinput`. */
export const exec = (command: 'delete' | 'insertText' | 'insertLineBreak', value?: string) =>
  attempt(
    () => document.execCommand(command, false, value),
    () => false,
  );

export function clear(editor: HTMLElement) {
  selectAll(editor);
  exec('delete');
  if (norm(textOf(editor)) !== '') announceInput(editor, 'deleteContentBackward');
}

/** True only when the page's editor took the paste itself. */
export function pasteInto(element: HTMLElement, text: string): boolean {
  select(element, textOf(element) === ''); // an emptied editor keeps a line break, which must not stay before the text
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', text);
  return !element.dispatchEvent(new ClipboardEvent('paste', { ...BUBBLING, clipboardData }));
}
