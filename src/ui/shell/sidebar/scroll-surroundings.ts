// What of the services lies above and below the visible part of the list: whether there is more, and which of the hidden
// ones have unread messages or problems.
import { useEffect, useState } from 'react';
import { serviceStatusKey } from '../../logic/model/service-status';
import type { AppState } from '../../state/store/app-state';
import { useAppStore } from '../../state/store/app-store';
import { countsForBadge } from '../../state/store/counts';
import { selectWorkspaceServices } from '../../state/store/selectors';

/** A hint counts services, not messages. `targetId` is the hidden one nearest to what can be seen. */
export type ScrollHint = { unread: number; problems: number; targetId: string };
export type ScrollSurroundings = {
  hasAbove: boolean;
  hasBelow: boolean;
  above: ScrollHint | null;
  below: ScrollHint | null;
};

export type FlaggedTile = { id: string; isUnread: boolean; hasProblem: boolean; center: number };

export function resolveScrollHints(tiles: readonly FlaggedTile[], area: { top: number; bottom: number }) {
  const hintFor = (hidden: readonly FlaggedTile[], nearest: FlaggedTile | undefined): ScrollHint | null =>
    nearest
      ? {
          unread: hidden.filter(({ isUnread }) => isUnread).length,
          problems: hidden.filter(({ hasProblem }) => hasProblem).length,
          targetId: nearest.id,
        }
      : null;
  const above = tiles.filter(({ center }) => center < area.top);
  const below = tiles.filter(({ center }) => center > area.bottom);
  return { above: hintFor(above, above.at(-1)), below: hintFor(below, below[0]) };
}

/** As one text, so that only a change of a flag makes the hints measure again: "whatsapp-000001:u trello-000002:p". */
function selectFlags(state: AppState): string {
  return selectWorkspaceServices(state)
    .flatMap((service) => {
      const runtime = state.states[service.id];
      const unread = countsForBadge(service) && (runtime?.unread ?? 0) > 0 ? 'u' : '';
      const problem = serviceStatusKey(service, runtime) === 'error' ? 'p' : '';
      return unread || problem ? [`${service.id}:${unread}${problem}`] : [];
    })
    .join(' ');
}

function flaggedTiles(area: Element, flags: string): FlaggedTile[] {
  const tiles = new Map(
    [...area.querySelectorAll<HTMLElement>('[data-service-id]')].map((tile) => [tile.dataset['serviceId'], tile]),
  );
  return flags.split(' ').flatMap((entry) => {
    const [id = '', marks = ''] = entry.split(':');
    const box = tiles.get(id)?.getBoundingClientRect();
    if (!box) return [];
    return [{ id, isUnread: marks.includes('u'), hasProblem: marks.includes('p'), center: (box.top + box.bottom) / 2 }];
  });
}

function measure(area: Element, flags: string): ScrollSurroundings {
  const { scrollTop, clientHeight, scrollHeight } = area;
  return {
    hasAbove: scrollTop > 1,
    hasBelow: scrollTop + clientHeight < scrollHeight - 1,
    ...resolveScrollHints(flaggedTiles(area, flags), area.getBoundingClientRect()),
  };
}

const NOTHING: ScrollSurroundings = { hasAbove: false, hasBelow: false, above: null, below: null };

/** `area` scrolls; its first child is everything in it. */
export function useScrollSurroundings(area: HTMLElement | null): ScrollSurroundings {
  const flags = useAppStore(selectFlags);
  const [surroundings, setSurroundings] = useState(NOTHING);

  useEffect(() => {
    if (!area) return;
    let frame = 0;
    function measureSoon() {
      frame ||= requestAnimationFrame(() => {
        frame = 0;
        const next = measure(area!, flags);
        setSurroundings((before) => (JSON.stringify(before) === JSON.stringify(next) ? before : next));
      });
    }
    const resized = new ResizeObserver(measureSoon); // also tells the sizes it starts with
    resized.observe(area);
    if (area.firstElementChild) resized.observe(area.firstElementChild);
    area.addEventListener('scroll', measureSoon, { passive: true });
    return () => {
      cancelAnimationFrame(frame);
      resized.disconnect();
      area.removeEventListener('scroll', measureSoon);
    };
  }, [area, flags]);

  return surroundings;
}
