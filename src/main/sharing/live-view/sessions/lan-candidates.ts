// This computer's addresses in its own network. The hub never sees them; a proven viewer may, over the data channel.
import { LIVE_VIEW_V2 } from '../../../../shared/sharing/live-view-limits';
import type { IceCandidate } from '../../../../shared/sharing/live-view-signalling';
import type { TellViewer } from './viewer-channel';

/**
 * Collects this computer's host candidates for one ICE generation and sends them to the viewer as
 * 'ice' messages. setGeneration opens an empty list, add fills it and calls follow, and follow
 * sends what lies past the sent mark. While isAllowed says no, candidates wait in the list, so
 * follow has to be called again once the answer changes.
 */
export type LanCandidates = ReturnType<typeof createLanCandidates>;

/**
 * Seven items at size 3 give batches of 3, 3 and 1. An empty list gives no batch at all.
 */
export const inBatches = <Item>(items: readonly Item[], size: number): Item[][] =>
  Array.from({ length: Math.ceil(items.length / size) }, (_, index) => items.slice(index * size, (index + 1) * size));

export function createLanCandidates(tell: TellViewer, isAllowed: () => boolean) {
  /** An ICE restart begins another. */
  let generation: { ufrag: string; list: IceCandidate[]; sent: number } | null = null;

  function follow() {
    if (!generation || !isAllowed()) return;
    const { ufrag, list, sent } = generation;
    // The mark moves before anything is told, so a nested follow would find nothing left to send
    // twice.
    generation.sent = list.length;
    for (const candidates of inBatches(list.slice(sent), LIVE_VIEW_V2.iceCandidatesMax))
      tell({ t: 'ice', ufrag, candidates });
  }

  return Object.freeze({
    follow,
    setGeneration(ufrag: string | null) {
      // The same ufrag again keeps the list and the mark; null closes the list, and add then
      // ignores what comes.
      if (ufrag !== generation?.ufrag) generation = ufrag === null ? null : { ufrag, list: [], sent: 0 };
    },
    add(entries: readonly IceCandidate[]) {
      if (!generation) return;
      const { ufrag, list } = generation;
      for (const entry of entries) {
        // An entry without a fragment counts as one of the present generation.
        const isNew =
          (entry.usernameFragment ?? ufrag) === ufrag && !list.some(({ candidate }) => candidate === entry.candidate);
        if (isNew && list.length < LIVE_VIEW_V2.iceBufferMax) list.push({ ...entry, usernameFragment: ufrag });
      }
      follow();
    },
    sendAgain() {
      if (generation) generation.sent = 0;
      follow();
    },
  });
}
