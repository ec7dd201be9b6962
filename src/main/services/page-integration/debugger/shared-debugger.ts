// Lets several features change a page through the DevTools protocol, which takes one of them at a time.
import type { Page } from '../../../../host/api';
import type { Logger } from '../../../base/logging/log';
import type { Timers } from '../../../base/timing/timers';
import type { DebuggerConsumer } from '../../views/manager/manager-deps';
import { createPageConnection, type DebuggerLease, type PageConnection } from './page-connection';

export type SharedDebugger = ReturnType<typeof createSharedDebugger>;

const ENDED_LEASE: DebuggerLease = Object.freeze({ refresh: async () => false, release: async () => {} });

export function createSharedDebugger({ timers, log: commonLog }: { timers: Timers; log: Logger }) {
  const connections = new WeakMap<Page, PageConnection>();

  function connectionTo(page: Page): PageConnection {
    const known = connections.get(page);
    if (known) return known;
    const made = createPageConnection({ page, timers, log: commonLog, onEnded: () => connections.delete(page) });
    connections.set(page, made);
    return made;
  }

  return Object.freeze({
    /** One consumer for each name: a second one takes the place of the first, whose lease then does nothing more. */
    use(page: Page, name: string, consumer: DebuggerConsumer, log: Logger = commonLog): DebuggerLease {
      return page.isDestroyed ? ENDED_LEASE : connectionTo(page).add({ name, consumer, log });
    },
  });
}
