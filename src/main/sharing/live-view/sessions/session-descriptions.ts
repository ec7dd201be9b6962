// A session as the owner gets to see it: in the status, in a notice and in the history.
import type { LiveViewHistoryEntry, LiveViewSessionInfo } from '../../../../shared/sharing/live-view-status';
import type { LiveViewEndReason } from '../../../../shared/sharing/live-view-vocabulary';
import type { NoticeInfo } from '../notices/notifier';
import type { LiveViewSessionDeps } from './session-deps';
import { isoTime, type SessionFacts } from './session-record';
import type { Statistics } from './statistics';

/**
 * Builds three views of one session from its record, the policy and the statistics. basics holds
 * what the status and the history share, and named adds the member where there is one. Each view
 * is made afresh when asked for, so it shows the record as it is at that moment.
 */
export function describeSession(
  { policy, team, now }: Pick<LiveViewSessionDeps, 'policy' | 'team' | 'now'>,
  session: SessionFacts,
  statistics: Pick<Statistics, 'current' | 'summary'>,
) {
  // These three never change during a session and may be taken out once. Everything else has to be
  // read through session at each call.
  const { sid, member, viewer } = session;
  // For the owner this gives null, and spreading null adds no field. The name is looked up each
  // time, so a renamed member shows under the new name.
  const named = () => member && { member: { id: member.id, name: team.name(member.id) } };
  const basics = () => ({
    sid,
    account: session.account,
    serviceType: session.serviceType,
    mode: session.mode,
    startedAt: isoTime(session.startedAt),
    path: session.path,
  });

  return Object.freeze({
    info(): LiveViewSessionInfo {
      const { videoPlan } = session;
      return {
        ...basics(),
        serviceName: policy.info(session.account)?.name ?? session.account,
        state: session.state,
        viewer: { ...viewer },
        expiresAt: isoTime(session.deadlines.expiresAt),
        video: videoPlan.kind === 'none' ? null : videoPlan.kind,
        neutralReason: videoPlan.kind === 'neutral' ? videoPlan.reason : null,
        input: session.inputPlan.state,
        sas: session.sas,
        remotePaused: session.remotePaused,
        ...statistics.current(),
        ...named(),
      };
    },
    // Falls back on the service type also when the name is empty, where info would keep the empty
    // name.
    notice: (): NoticeInfo => ({
      sid,
      serviceName: policy.info(session.account)?.name || session.serviceType,
      viewer,
      ...named(),
    }),
    // endedAt is the time of this call, so it belongs at the end of the session. The member is
    // kept by id alone, without a name.
    historyEntry: (reason: LiveViewEndReason): LiveViewHistoryEntry => ({
      ...basics(),
      viewer: { uaFamily: viewer.uaFamily, os: viewer.os, country: viewer.country },
      endedAt: isoTime(now()),
      reason,
      relayProto: session.relayProto,
      ...statistics.summary(),
      ...(member && { member: { id: member.id } }),
    }),
  });
}
