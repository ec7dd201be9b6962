// Asks a service's own search for chats. It knows results from the old rows that stand in their place until they come.
import type { SearchOperations, SearchReading, SearchRow } from '../../../shared/assistant/page-operations';
import { sameName } from '../../../shared/assistant/same-name';
import type { AutomationContext } from './adapter';
import { type PageAgent, pageCalls } from './page-agent';
import type { PageDriver } from './page-driver';
import { pollUntil, stepTimeout, unlessTimedOut } from './waits';

const ARRIVAL_MS = 10_000;
const REST_MS = 6_000;
/** Results come in stages. */
const SETTLE_MS = 1_500;
const STABLE_READS = 3;
const SCROLL_MS = 2_000;
const TIDY_UP_MS = 3_000;

/** `seen` tells how many of the results were looked at. */
export type Namesakes = { places: string[]; seen: 'all' | 'some' | 'none' };

/** While the old rows wait for the results, a new message can bring another chat among them, but hardly many. */
export function showsResults(before: Pick<SearchReading, 'hasHeading' | 'rows'>, now: typeof before): boolean {
  const old = new Set(before.rows.map(({ title }) => title));
  const kept = now.rows.filter(({ title }) => old.has(title)).length;
  return (now.hasHeading && !before.hasHeading) || kept < before.rows.length / 2;
}

export type ChatSearch = ReturnType<typeof createChatSearch>;

export function createChatSearch(driver: PageDriver, agent: PageAgent<SearchOperations>, context: AutomationContext) {
  const { signal, now, diag } = context;
  const call = pageCalls(driver, agent, { signal });
  let before: SearchReading | null = null;
  let typedAt = 0;

  function waitFor(until: (reading: SearchReading) => boolean, maxMs: number, intervalMs = 250) {
    const timeoutMs = stepTimeout(context, maxMs);
    return unlessTimedOut(
      pollUntil(() => call('searchRows'), { until, timeoutMs, intervalMs, signal }),
      signal,
    );
  }

  /** A search of the user's own would pass for ours. */
  async function readListBefore() {
    const reading = await call('searchRows');
    if (reading.query === '') return reading;
    await call('clearSearch');
    return (await waitFor(({ query, hasHeading }) => query === '' && !hasHeading, SCROLL_MS)) ?? call('searchRows');
  }

  /** False where the page has no search box, or one that takes no text. */
  async function type(text: string): Promise<boolean> {
    before ??= await readListBefore();
    typedAt = now();
    return (await call('search', { text })).ok;
  }

  /** The rows that are drawn, once they stand still; none while the search has not answered. */
  async function results(isOurQuery: (query: string) => boolean, isWanted: (row: SearchRow, index: number) => boolean) {
    const isOurs = (reading: SearchReading) => isOurQuery(reading.query) && showsResults(before!, reading);
    const wantedOf = ({ rows }: SearchReading) => rows.filter(isWanted);
    let last = '';
    let equalReads = 0;

    function isStable(reading: SearchReading) {
      if (!isOurs(reading) || now() < typedAt + SETTLE_MS) return false;
      const rows = JSON.stringify(wantedOf(reading));
      equalReads = rows === last ? equalReads + 1 : 1;
      last = rows;
      return equalReads >= STABLE_READS;
    }

    const hasCome = await waitFor(isOurs, ARRIVAL_MS);
    if (hasCome) await call('scrollToRow', { place: '0' });
    const stable = hasCome && (await waitFor(isStable, REST_MS));
    const reading = stable ?? (await call('searchRows'));
    if (reading.idx) diag?.match(reading.idx);
    // Where no row was before and none has come, nothing more can be waited for.
    const isEmpty = !hasCome && before!.rows.length + reading.rows.length === 0;
    return { ...reading, rows: isOurs(reading) ? wantedOf(reading) : [], isStable: stable !== null || isEmpty };
  }

  /** Looks through all results, of which the page draws only those near the screen. */
  async function findNamesakes(name: string): Promise<Namesakes> {
    const places = new Set<string>();
    const first = await results(
      (query) => sameName(query, name),
      ({ isChat }) => isChat,
    );
    let reading: SearchReading | null = first.isStable ? first : null;
    while (reading) {
      for (const { title, place, isChat } of reading.rows) if (isChat && sameName(title, name)) places.add(place);
      if (reading.isEnd || places.size > 1) return { places: [...places], seen: 'all' };
      const last: string = reading.rows.at(-1)!.place;
      await call('scrollToRow', { place: last });
      reading = await waitFor(({ rows }) => rows.length > 0 && rows.at(-1)!.place !== last, SCROLL_MS, 100);
    }
    return { places: [...places], seen: first.rows.length > 0 ? 'some' : 'none' };
  }

  /** False when the row has gone meanwhile. */
  async function clickRow(place: string): Promise<boolean> {
    const indexIn = ({ rows }: SearchReading) => rows.findIndex((row) => row.place === place);
    await call('scrollToRow', { place });
    const reading = await waitFor((now) => indexIn(now) >= 0, SCROLL_MS, 100);
    if (!reading) return false;
    const index = indexIn(reading);
    return (await call('clickRow', { index, title: reading.rows[index]!.title })).ok;
  }

  return Object.freeze({
    type,
    results,
    findNamesakes,
    clickRow,
    /** Without the command's signal: the search closes after a cancellation too. */
    clear: () => pageCalls(driver, agent, { timeoutMs: TIDY_UP_MS })('clearSearch').catch(() => {}),
  });
}
