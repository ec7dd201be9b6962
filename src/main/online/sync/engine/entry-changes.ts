// The steps in the life of a shadow entry. Each changes it in place.
import type { ShadowEntry, ShadowLeaf } from '../merge/shadow';
import { after } from './group-clock';

/** Gives up what is pending, with its time: the group's side would otherwise look rolled back, and never be applied. */
export function yieldToGroup(entry: ShadowLeaf): void {
  if (entry.p) entry.t = 0;
  Object.assign(entry, { p: false, r: null, c: undefined });
}

/** Its local copy is gone, and is to come back from the group. */
export function markRecreate(entry: ShadowEntry): void {
  yieldToGroup(entry);
  Object.assign(entry, { l0: entry.l ?? entry.l0, l: null, h: null, u: true });
}

export function markDeleted(entry: ShadowEntry, time: number): void {
  const t = after(entry.t, time);
  Object.assign(entry, { l0: entry.l, l: null, h: null, t, d: t, p: true, c: undefined, u: undefined });
}

export const isOfOtherRun = ({ c }: ShadowLeaf, session: string) => c !== undefined && c !== session;

/** Takes in how a local value looks now. True when the difference is an edit that must be sent. */
export function noteHash(
  entry: ShadowLeaf & Pick<ShadowEntry, 'u'>,
  hash: string,
  { session, time, isRecovering }: { session: string; time: number; isRecovering: boolean },
): boolean {
  const differs = hash !== entry.h;
  entry.h = hash;
  if (isOfOtherRun(entry, session)) {
    // That run may have ended before its store was saved: the group's version is written again.
    if (differs) entry.r = null;
    entry.c = undefined;
    return false;
  }
  if (differs && isRecovering) yieldToGroup(entry);
  if (!differs || isRecovering || entry.u) return false;
  Object.assign(entry, { t: after(entry.t, time), p: true, c: undefined });
  return true;
}
