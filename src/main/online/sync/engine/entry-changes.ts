// The steps in the life of a shadow entry. Each changes it in place.
import type { ShadowEntry, ShadowLeaf } from '../merge/shadow';
import { after } from './group-clock';

/** Gives up what is pending, with its time: the group's side would otherwise look rolled back, and never be applied. */
export function yieldToGroup(entry: ShadowLeaf): void {
  if (entry.isPending) entry.time = 0;
  Object.assign(entry, { isPending: false, groupHash: null, writtenInRun: undefined });
}

/** Its local copy is gone, and is to come back from the group. */
export function markRecreate(entry: ShadowEntry): void {
  yieldToGroup(entry);
  Object.assign(entry, {
    formerId: entry.localId ?? entry.formerId,
    localId: null,
    localHash: null,
    isUnapplied: true,
  });
}

export function markDeleted(entry: ShadowEntry, time: number): void {
  const deletedAt = after(entry.time, time);
  Object.assign(entry, {
    formerId: entry.localId,
    localId: null,
    localHash: null,
    time: deletedAt,
    deletedAt,
    isPending: true,
    writtenInRun: undefined,
    isUnapplied: undefined,
  });
}

export const isOfOtherRun = ({ writtenInRun }: ShadowLeaf, session: string) =>
  writtenInRun !== undefined && writtenInRun !== session;

/** Takes in how a local value looks now. True when the difference is an edit that must be sent. */
export function noteHash(
  entry: ShadowLeaf & Pick<ShadowEntry, 'isUnapplied'>,
  hash: string,
  { session, time, isRecovering }: { session: string; time: number; isRecovering: boolean },
): boolean {
  const differs = hash !== entry.localHash;
  entry.localHash = hash;
  if (isOfOtherRun(entry, session)) {
    // That run may have ended before its store was saved: the group's version is written again.
    if (differs) entry.groupHash = null;
    entry.writtenInRun = undefined;
    return false;
  }
  if (differs && isRecovering) yieldToGroup(entry);
  if (!differs || isRecovering || entry.isUnapplied) return false;
  Object.assign(entry, { time: after(entry.time, time), isPending: true, writtenInRun: undefined });
  return true;
}
