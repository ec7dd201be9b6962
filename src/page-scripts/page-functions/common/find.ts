// Finds elements by lists of candidates. A selector that the browser does not know finds nothing.
import type { Candidates } from '../../../shared/assistant/page-operations';

export const listOf = (candidates: Candidates) => (typeof candidates === 'string' ? [candidates] : candidates);

function query(selector: string, root: ParentNode): HTMLElement[] {
  try {
    return [...root.querySelectorAll<HTMLElement>(selector)];
  } catch {
    return [];
  }
}

const hasBox = (element: Element) => element.getClientRects().length > 0;
export const isLaidOut = () => document.body !== null && hasBox(document.body);
/** In a page without layout nothing can be told, so everything counts as visible. */
export const isVisible = (element: Element) => hasBox(element) || !isLaidOut();

/** What the first candidate finds that finds anything. */
export function all(candidates: Candidates, root: ParentNode = document): HTMLElement[] {
  for (const selector of listOf(candidates)) {
    const found = query(selector, root);
    if (found.length > 0) return found;
  }
  return [];
}

/** What any of the candidates finds, each element once. */
export const every = (candidates: Candidates, root: ParentNode = document) => [
  ...new Set(listOf(candidates).flatMap((selector) => query(selector, root))),
];

/** The first visible element, else the first at all; `index` is the position of its candidate. */
export function oneAt(candidates: Candidates, root: ParentNode = document) {
  let hidden: { element: HTMLElement | null; index: number } = { element: null, index: -1 };
  for (const [index, selector] of listOf(candidates).entries()) {
    const found = query(selector, root);
    const element = found.find(isVisible);
    if (element) return { element, index };
    if (hidden.element === null && found[0]) hidden = { element: found[0], index };
  }
  return hidden;
}

export const one = (candidates: Candidates, root: ParentNode = document) => oneAt(candidates, root).element;

export function oneVisible(candidates: Candidates, root: ParentNode = document): HTMLElement | null {
  const element = one(candidates, root);
  return element && isVisible(element) ? element : null;
}

export const firstIndex = (candidates: Candidates) =>
  listOf(candidates).findIndex((selector) => query(selector, document).length > 0);

export function matchesAny(element: Element, candidates: Candidates): boolean {
  return listOf(candidates).some((selector) => {
    try {
      return element.matches(selector);
    } catch {
      return false;
    }
  });
}

/** The nearest of the element and its ancestors that any candidate matches. */
export function closest(element: Element, candidates: Candidates): HTMLElement | null {
  for (let around: Element | null = element; around; around = around.parentElement) {
    if (matchesAny(around, candidates)) return around as HTMLElement;
  }
  return null;
}
