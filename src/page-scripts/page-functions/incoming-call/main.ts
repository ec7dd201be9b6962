// Looks for the dialog of an incoming call in the page of a chat service. It only reads, and never looks at much: a
// page full of messages must not notice it.
import { clipCodePoints } from '../../../shared/base/cut-text';
import {
  type CallDialog,
  type CallDialogSelectors,
  DIALOG_CALLER_MAX_CHARS,
} from '../../../shared/sharing/call-dialog';

const MATCHES_OF_GROUP = 32;
const MATCHES_OF_SELECTOR = 8;
const MAX_STEPS_UP = 8;
const MAX_FRAME_STEPS = 5;
const MAX_LABEL_CHARS = 400;

const hasBox = (element: Element) => element.getClientRects().length > 0;
const textOf = (element: Element) => element.textContent ?? '';
const labelled = (element: Element) => element.hasAttribute('aria-label') || element.hasAttribute('data-testid');

function isVisible(element: Element): boolean {
  if (!element.isConnected || element.closest('[hidden], [aria-hidden="true"]')) return false;
  const { display, visibility } = getComputedStyle(element);
  if (display === 'none' || visibility === 'hidden') return false;
  return hasBox(element) || !hasBox(document.documentElement); // a page that is not laid out has no boxes at all
}

/** Null when the browser does not know the selector. */
function firstVisible(root: ParentNode, selector: string, limit: number): { found: Element | undefined } | null {
  try {
    return { found: [...root.querySelectorAll(selector)].slice(0, limit).find(isVisible) };
  } catch {
    return null;
  }
}

/** Of the first selector that finds one. */
function firstByList(root: ParentNode, selectors: readonly string[]): Element | undefined {
  for (const selector of selectors) {
    const found = firstVisible(root, selector, MATCHES_OF_SELECTOR)?.found;
    if (found) return found;
  }
  return undefined;
}

/** In the order of the document. */
function firstOfGroup(root: ParentNode, selectors: readonly string[]): Element | undefined {
  const answer = firstVisible(root, selectors.join(','), MATCHES_OF_GROUP);
  return answer ? answer.found : firstByList(root, selectors);
}

function* ancestors(element: Element | null, count: number) {
  for (let left = count, at = element; at && left > 0; left--, at = at.parentElement) yield at;
}

/** Buttons to accept and to decline, close together, are a dialog too. */
function dialogAroundButtons({ accept, decline }: CallDialogSelectors): Element | undefined {
  const yes = firstOfGroup(document, accept);
  const no = yes && firstOfGroup(document, decline);
  if (!yes || !no) return undefined;
  const common = [...ancestors(yes.parentElement, MAX_STEPS_UP)].find((element) => element.contains(no));
  if (!common) return undefined;
  const whole = [...ancestors(common, MAX_FRAME_STEPS)].find(
    (element) =>
      /^(?:alert)?dialog$/.test(element.getAttribute('role') ?? '') ||
      (labelled(element) && textOf(element).length <= MAX_LABEL_CHARS),
  );
  return whole ?? common;
}

export default function callDomProbePage(selectors: CallDialogSelectors): CallDialog {
  const dialog = firstOfGroup(document, selectors.container) ?? dialogAroundButtons(selectors);
  if (!dialog) return { ringing: false, kind: null, caller: null };

  const parts = [dialog.getAttribute('aria-label'), dialog.getAttribute('title'), textOf(dialog)];
  const label = parts
    .map((part) => (part ?? '').slice(0, MAX_LABEL_CHARS))
    .join(' ')
    .toLowerCase();
  const says = (words: readonly string[]) => words.some((word) => label.includes(word));
  const isVideo = says(selectors.videoWords) || firstByList(dialog, selectors.video) !== undefined;

  const name = firstByList(dialog, selectors.caller);
  const caller = name
    ? clipCodePoints((name.getAttribute('title') || textOf(name)).trim(), DIALOG_CALLER_MAX_CHARS)
    : '';
  return {
    ringing: true,
    kind: isVideo ? 'video' : says(selectors.voiceWords) ? 'voice' : null,
    caller: caller || null,
  };
}
