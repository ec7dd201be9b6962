// The application's own page says in its styles where the window can be dragged. The desktop only looks at the page
// around it, so the places are measured here and repeated there.
import type { Observation, WireRectangle } from './page-wire';

const SETTLE_MS = 80; // one measurement for a burst of changes

export function observeDragRegions(tell: (seen: Observation) => void) {
  let lastTold = '';
  let isPlanned = false;

  const measure = () => {
    isPlanned = false;
    const { drag, noDrag } = readSelectors();
    const bars = drag ? [...document.querySelectorAll(drag)] : [];
    // Holes are looked up inside the bars only, so a no-drag element outside them is not reported.
    // One within two nested bars is listed twice.
    const holes = noDrag ? bars.flatMap((bar) => [...bar.querySelectorAll(noDrag)]) : [];
    const facts = { drag: bars.map(placeOf).filter(hasSize), noDrag: holes.map(placeOf).filter(hasSize) };
    const text = JSON.stringify(facts);
    // Most changes in a page move no bar, so an unchanged measurement is not repeated to the
    // listener.
    if (text === lastTold) return;
    lastTold = text;
    tell({ type: 'dragRegions', facts });
  };
  // The first change starts the wait and later ones join it without extending it: changes at 0 and
  // 50 ms give one measurement at 80 ms. The flag falls as measuring begins, so a later change
  // plans a new one.
  const plan = () => {
    if (isPlanned) return;
    isPlanned = true;
    setTimeout(measure, SETTLE_MS);
  };
  new MutationObserver(plan).observe(document, {
    subtree: true,
    childList: true,
    attributeFilter: ['class', 'style', 'hidden'],
  });
  addEventListener('resize', plan);
  addEventListener('load', plan);
  // A transition moves elements without touching the document, so the places are read again once
  // it has ended.
  document.addEventListener('transitionend', plan, { passive: true });
}

function readSelectors(): { drag: string; noDrag: string } {
  const found = { drag: [] as string[], noDrag: [] as string[] };
  const visit = (rules: CSSRuleList) => {
    for (const rule of rules) {
      if (rule instanceof CSSStyleRule) {
        const region = rule.style.getPropertyValue('-webkit-app-region') || rule.style.getPropertyValue('app-region');
        if (region === 'drag') found.drag.push(rule.selectorText);
        if (region === 'no-drag') found.noDrag.push(rule.selectorText);
      }
      if ('cssRules' in rule) visit(rule.cssRules as CSSRuleList);
    }
  };
  for (const sheet of document.styleSheets) visit(sheet.cssRules);
  // The commas make one selector list. Without a match it is empty, which `querySelectorAll` would
  // refuse with an error, hence the checks in `measure`.
  return { drag: found.drag.join(), noDrag: found.noDrag.join() };
}

const hasSize = ({ width, height }: WireRectangle) => width > 0 && height > 0;

function placeOf(element: Element): WireRectangle {
  const { x, y, width, height } = element.getBoundingClientRect();
  return { x, y, width, height };
}
