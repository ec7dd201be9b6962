// Reads the messages of the open chat, in any service.
import type { HistoryOperations, MessagesReading } from '../../../shared/assistant/page-operations';
import type { AutomationContext } from './adapter';
import type { PageCall } from './page-agent';
import { pollUntil, stepTimeout, unlessTimedOut } from './waits';

const MAX_SCROLLS = 6;

export type History<Reading extends MessagesReading> = {
  call: PageCall<HistoryOperations>;
  read: () => Promise<Reading>;
  context: AutomationContext;
};

/** What the page shows, without scrolling. An empty chat can be told from a loading one only by waiting. */
export async function readRendered<Reading extends MessagesReading>(history: History<Reading>, maxMs = 1_000) {
  return (await waitForMore(history, 0, maxMs)) ?? history.read();
}

/** Scrolls back until the page shows `limit` messages, or has no older ones. */
export async function readOpenChat<Reading extends MessagesReading>(history: History<Reading>, limit: number) {
  const { call } = history;
  let reading = await readRendered(history, 3_000);
  for (let round = 0; round < MAX_SCROLLS && reading.total > 0 && reading.total < limit; round++) {
    const { ok, atTop, loading, fits } = await call('scrollInfo');
    if (!ok || (atTop && !loading && fits !== false) || !(await call('scrollUp')).ok) break;
    const more: Reading | null = await waitForMore(history, reading.total, 2_000);
    if (more === null) break;
    reading = more;
  }
  return reading;
}

function waitForMore<Reading extends MessagesReading>(
  { read, context }: History<Reading>,
  known: number,
  maxMs: number,
) {
  const { signal } = context;
  const until = ({ total }: Reading) => total > known;
  return unlessTimedOut(
    pollUntil(read, { until, timeoutMs: stepTimeout(context, maxMs), intervalMs: 100, signal }),
    signal,
  );
}
