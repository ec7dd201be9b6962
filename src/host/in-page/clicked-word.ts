// The word in a text field that a right click meets, and how it is selected later, when the person picks another for it.
type Place = { node: Node; from: number; to: number; word: string };
export type ClickedWord = { word: string; select: () => boolean };

export const NO_WORD: ClickedWord = { word: '', select: () => false };

const isTextField = (node: Node): node is HTMLInputElement | HTMLTextAreaElement =>
  node instanceof HTMLInputElement || node instanceof HTMLTextAreaElement;
const textOf = (node: Node) => (isTextField(node) ? node.value : (node.textContent ?? ''));

/** False: the text was changed meanwhile. */
function selectPlace({ node, from, to, word }: Place, field: HTMLElement): boolean {
  if (!node.isConnected || textOf(node).slice(from, to) !== word) return false;
  field.focus({ preventScroll: true });
  if (isTextField(node)) node.setSelectionRange(from, to);
  else getSelection()?.setBaseAndExtent(node, from, node, to);
  return true;
}

/** Fields that the page keeps from the spell check have none. */
export function findClickedWord(event: MouseEvent, field: HTMLElement): ClickedWord {
  const isPlain = field instanceof HTMLInputElement && !/^(?:text|search)$/.test(field.type); // numbers, addresses, secrets
  if (!field.spellcheck || isPlain) return NO_WORD;
  const shadowRoots = event.composedPath().filter((part): part is ShadowRoot => part instanceof ShadowRoot);
  const caret = document.caretPositionFromPoint(event.clientX, event.clientY, { shadowRoots });
  if (!caret || !field.contains(caret.offsetNode)) return NO_WORD;
  const place = findPlace(caret.offsetNode, caret.offset);
  return place ? { word: place.word, select: () => selectPlace(place, field) } : NO_WORD;
}

function findPlace(node: Node, offset: number): Place | null {
  const segments = new Intl.Segmenter(undefined, { granularity: 'word' }).segment(textOf(node));
  // Behind its last letter, the click is still on the word.
  const found = [offset, offset - 1].map((at) => segments.containing(at)).find((segment) => segment?.isWordLike);
  return found ? { node, from: found.index, to: found.index + found.segment.length, word: found.segment } : null;
}
