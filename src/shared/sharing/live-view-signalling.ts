// What two peers exchange to find each other: descriptions, candidates and the servers that help.
import * as v from 'valibot';
import { listOf, matching, wholeNumber } from '../base/schema-rules';
import { LIVE_VIEW_LIMITS } from './live-view-limits';

export const SdpSchema = v.pipe(
  v.string(),
  v.minLength(LIVE_VIEW_LIMITS.sdpMinBytes),
  v.maxLength(LIVE_VIEW_LIMITS.sdpMaxBytes),
  v.startsWith('v=0\r\n'),
  v.excludes('\0'),
);

/** A way to reach a peer, as browsers describe it. An empty text says that no more will come. */
export const IceCandidateSchema = v.object({
  candidate: matching(/^(?:candidate:[ -~]{1,500})?$/),
  sdpMid: v.nullish(matching(/^[\w.-]{0,16}$/)),
  sdpMLineIndex: v.nullish(wholeNumber(0, 15)),
  usernameFragment: v.nullish(matching(/^[!-~]{0,256}$/)),
});
export type IceCandidate = v.InferOutput<typeof IceCandidateSchema>;
export const IceCandidatesSchema = listOf(IceCandidateSchema, 0, LIVE_VIEW_LIMITS.candidatesPerFrame);

const login = v.optional(matching(/^[!-~]{1,256}$/));
export const IceServerSchema = v.object({
  urls: listOf(matching(/^(?:stun|turns?):[A-Za-z0-9.[\]:-]{1,200}(?:\?transport=(?:udp|tcp))?$/), 1, 6),
  username: login,
  credential: login,
});
export type IceServer = v.InferOutput<typeof IceServerSchema>;
export const IceServersSchema = listOf(IceServerSchema, 1, LIVE_VIEW_LIMITS.iceServersMax);

export const LIVE_VIEW_HOST_IP_CANDIDATE_PATTERN =
  /^candidate:[!-~]{1,32} \d{1,3} (?:udp|tcp) \d{1,10} (?:\d{1,3}(?:\.\d{1,3}){3}|[0-9a-f]{0,4}(?::[0-9a-f]{0,4}){2,7}) \d{1,5} typ host(?: |$)/i;

/** It names an address of this PC on its own network, so it never goes through the hub. */
export const isLiveViewHostIpCandidate = (candidate: string) =>
  candidate.length <= LIVE_VIEW_LIMITS.candidateMaxChars && LIVE_VIEW_HOST_IP_CANDIDATE_PATTERN.test(candidate);

export const LIVE_VIEW_ICE_UFRAG_PATTERN = /^[A-Za-z0-9+/]{4,256}$/;

/** Tells one round of candidates from the next: an ICE restart changes it. */
export function liveViewSdpIceUfrag(sdp: string): string | null {
  const ufrag = /^a=ice-ufrag:(\S+)\s*$/m.exec(sdp)?.[1];
  return ufrag !== undefined && LIVE_VIEW_ICE_UFRAG_PATTERN.test(ufrag) ? ufrag : null;
}
