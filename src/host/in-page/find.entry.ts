// Find in page, which the browser does not offer here: marks all matches and moves through them. Loaded into a
// document at its first search, into the host's own world. Each frame of a page has its own; page-find.ts joins them.
export type FoundInFrame = {
  matches: number;
  /** Where the match from before is now, counted from 0. -1: it was not in this frame, or the search is new. */
  active: number;
  /** Where a new search begins. */
  firstVisible: number;
};

const ALL = 'host-find';
const ACTIVE = 'host-find-active';
const MOST_MATCHES = 5_000;
const STYLE = `::highlight(${ALL}){background:#ffd54a;color:#000}::highlight(${ACTIVE}){background:#ff8a1f;color:#000}`;
const SKIPPED = /^(?:SCRIPT|STYLE|NOSCRIPT|TEMPLATE|TEXTAREA|SELECT|OPTION)$/;

let ranges: Range[] = [];
let active = -1;
const sheet = new CSSStyleSheet();
sheet.replaceSync(STYLE);

function collect(text: string, matchCase: boolean): Range[] {
  const found: Range[] = [];
  const wanted = matchCase ? text : text.toLowerCase();
  const roots: Node[] = [document.body];
  for (let root = roots.shift(); root && found.length < MOST_MATCHES; root = roots.shift()) {
    const walker = document.createTreeWalker(root, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT, (node) => {
      if (node instanceof Element) {
        if (SKIPPED.test(node.tagName)) return NodeFilter.FILTER_REJECT;
        if (node.shadowRoot) roots.push(node.shadowRoot);
        return NodeFilter.FILTER_SKIP;
      }
      return NodeFilter.FILTER_ACCEPT;
    });
    // Words may be split over several elements of one line, so texts are searched joined.
    let joined = '';
    let parts: Array<{ node: Text; start: number }> = [];
    let block: Element | null = null;
    const search = () => {
      const place = matchCase ? joined : joined.toLowerCase();
      for (
        let at = place.indexOf(wanted);
        at >= 0 && found.length < MOST_MATCHES;
        at = place.indexOf(wanted, at + wanted.length)
      ) {
        const range = document.createRange();
        const end = at + wanted.length;
        const first = parts.findLast(({ start }) => start <= at);
        const last = parts.findLast(({ start }) => start < end);
        if (!first || !last) continue;
        range.setStart(first.node, at - first.start);
        range.setEnd(last.node, end - last.start);
        if (range.getClientRects().length > 0) found.push(range); // not hidden
      }
      joined = '';
      parts = [];
    };
    while (walker.nextNode()) {
      const node = walker.currentNode as Text;
      const nextBlock = blockOf(node);
      if (nextBlock !== block) search();
      block = nextBlock;
      parts.push({ node, start: joined.length });
      joined += node.data;
    }
    search();
  }
  return found;
}

function blockOf(node: Text): Element | null {
  let element = node.parentElement;
  while (element?.parentElement && getComputedStyle(element).display === 'inline') element = element.parentElement;
  return element;
}

function show() {
  if (!document.adoptedStyleSheets.includes(sheet)) document.adoptedStyleSheets.push(sheet);
  CSS.highlights.set(ALL, new Highlight(...ranges));
  const range = ranges[active];
  CSS.highlights.set(ACTIVE, range ? new Highlight(range) : new Highlight());
  const highlight = CSS.highlights.get(ACTIVE);
  if (highlight) highlight.priority = 1;
}

/** Looks anew each time: a chat goes on while somebody searches it. */
export function search(text: string, matchCase: boolean, isNew: boolean): FoundInFrame {
  const before = ranges[active];
  ranges = text !== '' && innerWidth > 0 && innerHeight > 0 ? collect(text, matchCase) : [];
  if (isNew || !before) active = -1;
  else {
    const isSame = ({ startContainer, startOffset }: Range) =>
      startContainer === before.startContainer && startOffset === before.startOffset;
    const index = ranges.findIndex(isSame);
    active = index >= 0 ? index : Math.min(active, ranges.length - 1);
  }
  const firstVisible = ranges.findIndex((range) => range.getBoundingClientRect().bottom >= 0);
  show();
  return { matches: ranges.length, active, firstVisible: Math.max(firstVisible, 0) };
}

/** -1: the active match is in another frame. */
export function activate(index: number) {
  active = index;
  show();
  ranges[index]?.startContainer.parentElement?.scrollIntoView({ block: 'center', inline: 'nearest' });
}

export function stop(action: 'clearSelection' | 'keepSelection' | 'activateSelection') {
  const range = ranges[active];
  CSS.highlights.delete(ALL);
  CSS.highlights.delete(ACTIVE);
  document.adoptedStyleSheets = document.adoptedStyleSheets.filter((known) => known !== sheet);
  ranges = [];
  active = -1;
  const selection = getSelection();
  if (action === 'clearSelection' || !range) return;
  // As in the browser itself: a field that looks as if it had the cursor would take no letter.
  const field = document.activeElement;
  if (field instanceof HTMLElement && !field.contains(range.startContainer)) field.blur();
  selection?.removeAllRanges();
  selection?.addRange(range);
  if (action === 'activateSelection') range.startContainer.parentElement?.closest<HTMLElement>('a,button')?.click();
}
