// Which rows of a list can be seen. A row is an element with `watchRow` as its ref and its key in `data-row`.
import { useCallback, useState } from 'react';

export function useRowsInSight() {
  const [inSight, setInSight] = useState<ReadonlySet<string>>(new Set());
  const [observer] = useState(() => {
    function take(entries: readonly IntersectionObserverEntry[]) {
      setInSight((before) => {
        const next = new Set(before);
        for (const { target, isIntersecting } of entries) {
          const key = (target as HTMLElement).dataset['row']!;
          if (isIntersecting) next.add(key);
          else next.delete(key);
        }
        return next;
      });
    }
    return new IntersectionObserver(take);
  });

  const watchRow = useCallback(
    (row: HTMLElement | null) => {
      if (!row) return undefined;
      observer.observe(row);
      return () => observer.unobserve(row);
    },
    [observer],
  );
  return { inSight, watchRow };
}
