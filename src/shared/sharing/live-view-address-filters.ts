// Keeps this PC's own addresses out of what the hub gets to see.
import { isMdnsName } from '../base/ip-addresses';
import type { IceCandidate } from './live-view-signalling';
import type { LiveViewCandType } from './live-view-vocabulary';

const CANDIDATE = /^candidate:\S+ \d+ (?:udp|tcp) \d+ (\S+) \d+ typ (host|srflx|prflx|relay)(?: |$)/i;

export function parseCandidate(text: string): { address: string; type: LiveViewCandType } | null {
  const [, address, type] = CANDIDATE.exec(text) ?? [];
  return address && type ? { address, type: type.toLowerCase() as LiveViewCandType } : null;
}

function mayHubSee({ candidate }: IceCandidate): boolean {
  if (candidate === '') return true;
  const parsed = parseCandidate(candidate);
  return parsed !== null && (parsed.type !== 'host' || isMdnsName(parsed.address));
}

/** No host candidate with an address at all, and the others without the address behind them. */
export const hubCandidates = (entries: readonly IceCandidate[]): IceCandidate[] =>
  entries.filter(mayHubSee).map((entry) => ({
    ...entry,
    candidate: entry.candidate.replace(/ raddr \S+/gi, ' raddr 0.0.0.0').replace(/ rport \d+/gi, ' rport 0'),
  }));

export function stripSdpCandidateLines(sdp: string): { sdp: string; removed: number } {
  const lines = sdp.split(/\r?\n/);
  const kept = lines.filter((line) => !/^a=(?:candidate:|end-of-candidates)/i.test(line));
  const removed = lines.length - kept.length;
  return { sdp: removed > 0 ? kept.join('\r\n') : sdp, removed };
}

const nowhere = (family = 'IP4') => (family.toUpperCase() === 'IP4' ? 'IN IP4 0.0.0.0' : 'IN IP6 ::');

/** Once candidates are gathered, a description repeats one of them in its media, connection and RTCP lines. */
export function normalizeSdpDefaultAddresses(sdp: string): { sdp: string; changed: number } {
  const lines = sdp.split(/\r?\n/);
  let isInMedia = false;
  const wanted = lines.map((line) => {
    isInMedia ||= line.startsWith('m=');
    const media = /^(m=\S+ )(\d+)(.*)$/.exec(line);
    if (media) return Number(media[2]) === 0 ? line : `${media[1]}9${media[3]}`;
    const connection = /^c=IN (IP[46]) \S+\s*$/i.exec(line);
    if (connection) return `c=${nowhere(connection[1])}`;
    const rtcp = isInMedia ? /^a=rtcp:\d+(?: IN (IP[46]) \S+)?\s*$/i.exec(line) : null;
    return rtcp ? `a=rtcp:9 ${nowhere(rtcp[1])}` : line;
  });
  const changed = wanted.filter((line, index) => line !== lines[index]).length;
  return { sdp: changed > 0 ? wanted.join('\r\n') : sdp, changed };
}
