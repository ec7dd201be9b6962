// Whether a viewer whom the hub announces gets a session.
import { isRecord } from '../../../../shared/base/identifiers';
import type { LiveViewStartFrame } from '../../../../shared/sharing/live-view-frames';
import { parseViewerMember } from '../../../../shared/sharing/live-view-member';
import type { LiveViewEndReason } from '../../../../shared/sharing/live-view-vocabulary';
import { hasTurnServer } from './connection';
import type { LiveViewSessionDeps } from './session-deps';
import type { Admission } from './session-record';
import { decideStart } from './session-rules';
import { globalFactsFor, serviceFactsFor } from './viewer-rights';

/** The service's view is held for an admitted viewer. */
export type Admitted = Admission & { releaseHold: () => void };

type Deps = Pick<LiveViewSessionDeps, 'policy' | 'team' | 'views' | 'log'>;

export function admit(deps: Deps, frame: LiveViewStartFrame): Admitted | { refusal: LiveViewEndReason } {
  const { policy, team, views, log } = deps;
  const { sid, account } = frame;
  const known = policy.info(account);
  if (known && known.type !== frame.service) return { refusal: 'service_removed' };

  const read = parseViewerMember(frame.viewer.member, policy.accountId() ?? '', account);
  if (!read.ok) {
    log.warn('viewer.member tidak sah; sesi Tampilan Langsung ditolak', { sid });
    return { refusal: 'error' };
  }
  const { member } = read;
  const revoked = member && team.gate(member.id);
  if (revoked) return { refusal: revoked };

  const decision = decideStart(globalFactsFor(deps, member), serviceFactsFor(deps, member, account), frame.mode);
  if (decision.end !== null) return { refusal: decision.end };
  // Without a relay the connection would be direct, and show the address that the owner wants hidden.
  if (policy.options().relayOnly && !hasTurnServer(frame.ice_servers)) return { refusal: 'error' };

  try {
    return { frame, mode: decision.mode, member, releaseHold: views.holdLive(account) };
  } catch (error) {
    return {
      refusal: isRecord(error) && error['code'] === 'transfer_in_progress' ? 'transfer_in_progress' : 'service_removed',
    };
  }
}
