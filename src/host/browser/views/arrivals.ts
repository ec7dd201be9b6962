// Finds the page that the browser makes for a new element: its first address says the element's number.
import type { ReportError } from '../../events';
import type { Engine } from '../engine';
import type { ProtocolTarget } from '../protocol/protocol';

export type ArrivalsDeps = { engine: Pick<Engine, 'protocol' | 'onTarget' | 'onTargetGone'>; report: ReportError };
export type Arrivals = ReturnType<typeof createArrivals>;
type Expected = { take: (target: ProtocolTarget) => unknown; settle: () => void };

const ADDRESS_MARK = /^about:blank#view-(\d+)$/;

export function createArrivals({ engine, report }: ArrivalsDeps) {
  const expected = new Map<number, Expected>();
  const taken = new Set<string>(); // the browser tells of a page more than once

  engine.onTarget(({ targetId, url, openerId }) => {
    const id = Number(url.match(ADDRESS_MARK)?.[1]);
    if (!expected.has(id) || openerId !== undefined || taken.has(targetId)) return;
    taken.add(targetId);
    engine.protocol
      .attach(targetId, 'page')
      .then((target) => {
        const element = expected.get(id);
        element?.settle();
        return element?.take(target);
      })
      .catch((error) => taken.has(targetId) && report(error)); // one that has gone meanwhile is no fault
  });
  engine.onTargetGone(({ targetId }) => taken.delete(targetId));

  function forget(id: number) {
    expected.get(id)?.settle();
    expected.delete(id);
  }

  return Object.freeze({
    /** Before the element is made. Settles when its page is there, or nobody waits for it any more. */
    expect(id: number, take: Expected['take']): Promise<void> {
      forget(id);
      return new Promise((settle) => expected.set(id, { take, settle }));
    },
    forget,
  });
}
