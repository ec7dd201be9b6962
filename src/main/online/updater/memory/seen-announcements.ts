// The hub may announce a release more than once. Each announcement counts once, for a week.

import { UUID_PATTERN } from '../../../../shared/base/identifiers';
import { UPDATE_ANNOUNCE_LIMITS } from '../../../../shared/online/hub-frames';

export type SeenAnnouncements = ReadonlyArray<readonly [id: string, at: number]>;

const { seenMax, seenTtlMs } = UPDATE_ANNOUNCE_LIMITS;

/** A clock that was set back must not keep one for ever. */
const fresh = (seen: SeenAnnouncements, now: number) => seen.filter(([, at]) => Math.abs(now - at) <= seenTtlMs);

export function readSeenAnnouncements(raw: unknown): SeenAnnouncements {
  const entries = (Array.isArray(raw) ? raw : []).flatMap((entry): Array<readonly [string, number]> => {
    const [id, at] = Array.isArray(entry) && entry.length === 2 ? entry : [];
    const isValid = typeof id === 'string' && UUID_PATTERN.test(id) && Number.isFinite(at) && at >= 0;
    return isValid ? [[id.toLowerCase(), Math.floor(at)]] : [];
  });
  return entries.slice(-seenMax);
}

export const hasAnnouncement = (seen: SeenAnnouncements, id: string, now: number) =>
  fresh(seen, now).some(([known]) => known === id.toLowerCase());

export const addAnnouncement = (seen: SeenAnnouncements, id: string, now: number): SeenAnnouncements => {
  const key = id.toLowerCase();
  return [...fresh(seen, now).filter(([known]) => known !== key), [key, now] as const].slice(-seenMax);
};
