// The box above the chat list: an input in some versions of the page, an editable element in others.
import type { WhatsAppSelectors } from '../../../shared/assistant/whatsapp-selectors';
import { one } from '../common/find';
import { click, exec, pasteInto, selectAll } from '../common/input';
import { norm, sameTitle, textOf } from '../common/text';

type Field = HTMLInputElement | HTMLTextAreaElement;

const isField = (box: Element | null): box is Field =>
  box instanceof HTMLInputElement || box instanceof HTMLTextAreaElement;

export const queryOf = (box: Element | null) => norm(isField(box) ? box.value : textOf(box));

export function search(sel: WhatsAppSelectors, text: string): boolean {
  const box = one(sel.search);
  if (!box) return false;
  if (isField(box)) return setInputValue(box, text);
  selectAll(box);
  if (!exec('insertText', text) || queryOf(box) !== norm(text)) {
    empty(box);
    pasteInto(box, text);
  }
  return sameTitle(queryOf(box), text);
}

export function clearSearch(sel: WhatsAppSelectors): boolean {
  const button = one(sel.searchClear);
  if (button) click(button);
  const box = one(sel.search);
  if (!box) return button !== null;
  if (isField(box)) return box.value === '' || setInputValue(box, '');
  if (queryOf(box) !== '') empty(box);
  return queryOf(box) === '';
}

function empty(box: HTMLElement) {
  selectAll(box);
  exec('delete');
}

function setInputValue(field: Field, text: string): boolean {
  field.focus();
  field.select();
  const isTyped = document.activeElement === field && (text ? exec('insertText', text) : exec('delete'));
  if (isTyped && field.value === text) return true;
  // In this world the setter is the browser's own, whatever the page's framework has put over it in the page's.
  field.value = text;
  for (const type of ['input', 'change']) field.dispatchEvent(new Event(type, { bubbles: true }));
  return field.value === text;
}
