// What moves in a strip of tabs: the highlight under the shown tab, and the fades where there is more to scroll to.
import { useLayoutEffect, useRef } from 'react';
import { prefersReducedMotion } from '../../logic/theme/use-theme';

const NEAR_EDGE_PX = 8;
const FADE_PX = 24;

function fadeEdges(scroller: HTMLElement) {
  const beyond = scroller.scrollWidth - scroller.clientWidth - scroller.scrollLeft;
  scroller.style.setProperty('--fade-left', `${scroller.scrollLeft > 1 ? FADE_PX : 0}px`);
  scroller.style.setProperty('--fade-right', `${beyond > 1 ? FADE_PX : 0}px`);
}

function keepInView(scroller: HTMLElement, tab: HTMLElement) {
  const frame = scroller.getBoundingClientRect();
  const { left, right } = tab.getBoundingClientRect();
  const behavior = prefersReducedMotion() ? 'instant' : 'smooth';
  if (left < frame.left + NEAR_EDGE_PX) scroller.scrollBy({ left: left - frame.left - FADE_PX, behavior });
  else if (right > frame.right - NEAR_EDGE_PX) scroller.scrollBy({ left: right - frame.right + FADE_PX, behavior });
}

/** `layout` changes whenever the tabs may have moved. Answers the ref for the element in which the strip scrolls. */
export function useTabStrip(layout: string) {
  const ref = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const scroller = ref.current;
    const strip = scroller?.querySelector<HTMLElement>('[role=tablist]');
    const tab = strip?.querySelector<HTMLElement>('[aria-selected=true]');
    if (!scroller || !strip || !tab) return;

    const place = () => {
      strip.toggleAttribute('data-highlighted', tab.offsetWidth > 0);
      strip.style.setProperty('--tab-left', `${tab.offsetLeft}px`);
      strip.style.setProperty('--tab-width', `${tab.offsetWidth}px`);
      keepInView(scroller, tab);
      fadeEdges(scroller);
    };
    const onScroll = () => fadeEdges(scroller);
    place();
    const sizes = new ResizeObserver(place);
    sizes.observe(scroller);
    sizes.observe(strip);
    scroller.addEventListener('scroll', onScroll, { passive: true });
    return () => {
      sizes.disconnect();
      scroller.removeEventListener('scroll', onScroll);
    };
  }, [layout]);
  return ref;
}
