// Which way the pictures take, from the candidate pair that the connection has chosen.
import { ipv6Groups, isLocalAddress } from '../../../../shared/base/ip-addresses';
import { LIVE_VIEW_CAND_TYPES, type LiveViewPairKind } from '../../../../shared/sharing/live-view-vocabulary';
import { bounded, oneOf, recordsOf, type StatsRecord, type StatsReport } from './stats-records';

export type ConnectionPath = ReturnType<typeof readConnectionPath>;

const typeOf = (candidate?: StatsRecord) => oneOf(LIVE_VIEW_CAND_TYPES, candidate?.['candidateType']);
const addressOf = (candidate?: StatsRecord) => String(candidate?.['address'] ?? candidate?.['ip'] ?? '');

function candidatePairKind(local?: StatsRecord, remote?: StatsRecord): LiveViewPairKind | null {
  const types = [typeOf(local), typeOf(remote)];
  if (types.includes(null)) return null;
  if (types.includes('relay')) return 'relay';
  if (types.includes('srflx')) return 'direct';
  const [ours, theirs] = [local, remote].map((candidate) => ipv6Groups(addressOf(candidate))?.slice(0, 4).join());
  const isSameNetwork = ours !== undefined && ours !== '0,0,0,0' && ours === theirs;
  return isSameNetwork || isLocalAddress(addressOf(remote)) ? 'lan' : 'direct';
}

export function readConnectionPath(report: StatsReport) {
  const pair =
    recordsOf(report, 'transport')
      .map((transport) => report.get(transport['selectedCandidatePairId']))
      .find(Boolean) ??
    recordsOf(report, 'candidate-pair').find(
      ({ state, selected, nominated }) => state === 'succeeded' && (selected || nominated),
    );
  const local = report.get(pair?.['localCandidateId']);
  const remote = report.get(pair?.['remoteCandidateId']);
  const way: 'relay' | 'p2p' = typeOf(local) === 'relay' || typeOf(remote) === 'relay' ? 'relay' : 'p2p';
  return {
    path: local ? way : null,
    relayProto: typeOf(local) === 'relay' ? oneOf(['udp', 'tcp', 'tls'], local?.['relayProtocol']) : null,
    rttMs: bounded(pair?.['currentRoundTripTime'], 600_000, { times: 1_000 }),
    pair: { local: typeOf(local), remote: typeOf(remote), proto: oneOf(['udp', 'tcp'], local?.['protocol']) },
    pairKind: candidatePairKind(local, remote),
    availKbps: bounded(pair?.['availableOutgoingBitrate'], 10_000_000, { times: 1 / 1_000 }),
  };
}
