// Reads texts and numbers as a person sees them in the page.
import type { Candidates } from '../../../shared/assistant/page-operations';
import { matchesAny } from './find';

const SILENT = /^(?:SCRIPT|STYLE|SVG|BUTTON)$/;
const BLOCK = /^(?:DIV|P|LI|BLOCKQUOTE|PRE|H[1-6]|TR|SECTION)$/;

export const norm = (text: string | null | undefined) => (text ?? '').replace(/\s+/g, ' ').trim();
/** For titles as the page shows them. Of a name that somebody gives, `sameName` tells. */
export const sameTitle = (a: string | null | undefined, b: string | null | undefined) =>
  norm(a).toLowerCase() === norm(b).toLowerCase();

/** "1.234" is 1234, "99+" is 99. */
export function numFrom(text: string | null | undefined): number | null {
  const digits = /\d[\d.,]*/.exec(text ?? '')?.[0];
  return digits === undefined ? null : Number(digits.replace(/[.,]/g, ''));
}

function readText(root: Element | null | undefined, skip: Candidates): string {
  let text = '';
  const endLine = () => {
    if (text !== '' && !text.endsWith('\n')) text += '\n';
  };
  function walk(node: Node) {
    if (node.nodeType === Node.TEXT_NODE) text += node.nodeValue;
    if (node.nodeType !== Node.ELEMENT_NODE) return;
    const element = node as Element;
    const tag = element.tagName.toUpperCase();
    if (SILENT.test(tag) || matchesAny(element, skip)) return;
    if (tag === 'BR') text += '\n';
    if (tag === 'IMG') text += element.getAttribute('alt') ?? '';
    if (BLOCK.test(tag)) endLine();
    for (const child of element.childNodes) walk(child);
    if (BLOCK.test(tag)) endLine();
  }
  if (root) walk(root);
  return text.replaceAll('\u00a0', ' ');
}

/** With its lines, and with emoji that are pictures; without the elements in `skip`. */
export const textOf = (root: Element | null | undefined, skip: Candidates = []): string =>
  readText(root, skip)
    .replace(/[ \t]+\n/g, '\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim();

/** What somebody has written so far, with every blank: they may go on after the last one. */
export const draftIn = (editor: Element | null): string => readText(editor, []).replace(/^\n+|\n+$/g, '');

/** On one line; null when there is nothing to read. */
export const lineOf = (element: Element | null | undefined, skip?: Candidates) => norm(textOf(element, skip)) || null;
