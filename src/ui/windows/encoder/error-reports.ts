// Tells the core what went wrong, the same thing at most once in five seconds.
import type { LiveViewEncError } from '../../../shared/sharing/live-view-encoder-errors';
import type { EncoderBridge } from '../../../shared/sharing/live-view-encoder-messages';
import type { PageTimers } from './environment';

const GAP_MS = 5_000;
const MAX_KEYS = 256;

export function createErrorReports(send: EncoderBridge['send'], timers: PageTimers) {
  const reportedAt = new Map<string, number>();
  return (code: LiveViewEncError, sid: string | null = null) => {
    const key = `${sid ?? ''}:${code}`;
    const now = timers.monotonicMs();
    if (now - (reportedAt.get(key) ?? -Infinity) < GAP_MS) return;
    if (reportedAt.size >= MAX_KEYS) reportedAt.clear();
    reportedAt.set(key, now);
    send('liveViewEnc:error', { sid, code });
  };
}
