// Reads the results of WhatsApp's search once they stand still.
import type { SearchReading } from '../../../../shared/assistant/whatsapp-operations';
import type { AutomationContext } from '../adapter';
import { AutomationError } from '../errors';
import type { PageDriver } from '../page-driver';
import { call, tryWaitFor } from './page-calls';

const SETTLE_MS = 1_500;
const STABLE_READS = 3;
const ROWS_MAX = 20;
const RESULTS_MS = 6_000;

/** Results come in stages, and at first the list still shows what it showed before. */
export async function searchResults(
  driver: PageDriver,
  isOurQuery: (query: string) => boolean,
  ctx: AutomationContext,
) {
  const request = { op: 'searchRows', limit: ROWS_MAX } as const;
  const countsFrom = ctx.now() + SETTLE_MS;
  let lastTitles = '';
  let equalReads = 0;

  function isStable({ query, rows }: SearchReading) {
    if (!isOurQuery(query) || ctx.now() < countsFrom) return false;
    const titles = JSON.stringify(rows);
    equalReads = titles === lastTitles ? equalReads + 1 : 1;
    lastTitles = titles;
    return equalReads >= STABLE_READS;
  }

  const stableReading = await tryWaitFor(driver, request, ctx, { until: isStable, maxMs: RESULTS_MS });
  const reading = stableReading ?? (await call(driver, request, ctx));
  if (!isOurQuery(reading.query)) throw new AutomationError('failed', 'kotak cari WhatsApp tidak menerima kueri');
  ctx.diag?.match(reading.idx);
  return { rows: reading.rows, stable: stableReading !== null };
}
