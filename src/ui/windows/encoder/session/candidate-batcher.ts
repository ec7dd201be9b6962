// Gathers this PC's candidates into few messages: the hub takes only so many a minute.
import * as v from 'valibot';
import { LIVE_VIEW_LIMITS } from '../../../../shared/sharing/live-view-limits';
import { type IceCandidate, IceCandidateSchema } from '../../../../shared/sharing/live-view-signalling';
import type { CancelTimer } from '../environment';
import type { SessionContext } from './session-context';

/** The answer takes each candidate as the browser gives it; null is the end of gathering. */
export function createCandidateBatcher({ sid, env, send }: SessionContext) {
  const pending: IceCandidate[] = [];
  let isEndPending = false;
  let timer: CancelTimer | null = null;

  function flush() {
    timer = null;
    do {
      const candidates = pending.splice(0, LIVE_VIEW_LIMITS.candidatesPerFrame);
      send('liveViewEnc:candidates', { sid, candidates, end: isEndPending && pending.length === 0 });
    } while (pending.length > 0);
    isEndPending = false;
  }

  return (candidate: RTCIceCandidate | null) => {
    const read = v.safeParse(IceCandidateSchema, candidate);
    if (candidate === null) isEndPending = true;
    else if (read.success && read.output.candidate !== '') pending.push(read.output);
    else return;
    if (timer === null) timer = env.timers.after(LIVE_VIEW_LIMITS.candidateBatchMs, flush);
  };
}
