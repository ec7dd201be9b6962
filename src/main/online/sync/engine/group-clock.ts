// The times that go into a document. A wrong clock here must not make an edit win for ever, nor age deletions.
import { docMaxTime } from '../document/sync-doc';
import type { RemoteState } from '../group/remote-state';
import type { ShadowState } from '../merge/shadow';

type Clock = Pick<ShadowState, 'skew' | 'serverAt' | 'lastDocTime' | 'lastOkAt'>;

const MAX_LEAD_MS = 24 * 60 * 60 * 1_000;

/** A new version is always later than the one that it replaces. */
export const after = (previous: number, now: number) => Math.max(now, previous + 1);

export function resolveStamp({ skew, serverAt, lastDocTime, lastOkAt }: Clock, now: number): number {
  if (skew !== null) return Math.min(now, now - skew + MAX_LEAD_MS);
  const base = Math.max(serverAt, lastDocTime);
  const sinceBase = lastOkAt > 0 ? Math.max(0, now - lastOkAt) : 0;
  return base === 0 ? now : Math.min(now, base + sinceBase + MAX_LEAD_MS);
}

export function resolveTtlNow({ skew }: Clock, { serverDate, updatedAt, doc }: RemoteState, now: number): number {
  const corrected = now - (skew ?? 0);
  return serverDate ?? (doc ? Math.min(corrected, Math.max(updatedAt ?? 0, docMaxTime(doc))) : corrected);
}

export function noteServerTime(clock: Clock, { serverDate, updatedAt }: RemoteState, now: number): void {
  if (serverDate !== null) clock.skew = Math.round(now - serverDate);
  clock.serverAt = Math.max(clock.serverAt, serverDate ?? updatedAt ?? 0);
}
