// This computer's facts as they hold for one viewer: a team member has a PIN of their own, and fewer rights.
import { effectiveLiveViewInputPolicy, liveViewLanDirectAllowed } from '../../../../shared/sharing/live-view-geometry';
import { memberSwitchMode, type ViewerMember } from '../../../../shared/sharing/live-view-member';
import type { LiveViewSessionDeps } from './session-deps';
import { isAuthorized, type SessionFacts } from './session-record';
import type { LiveViewGlobalFacts, LiveViewServiceFacts } from './session-rules';

type Sources = Pick<LiveViewSessionDeps, 'policy' | 'team'>;

/**
 * A member's own PIN replaces the two PIN facts, and all other facts stay those of the computer.
 * The order of the spread matters: put last, it would bring the computer's PIN facts back.
 */
export function globalFactsFor({ policy, team }: Sources, member: ViewerMember | null): LiveViewGlobalFacts {
  if (!member) return policy.global();
  const pin = team.pin(member.id);
  return { ...policy.global(), pinSet: pin.set, pinLocked: pin.lockedUntil !== null };
}

/**
 * The permission set on this computer is passed on along with the member's services. If no mode
 * comes out of the two, the service is off for the member.
 */
export function serviceFactsFor({ policy }: Sources, member: ViewerMember | null, id: string): LiveViewServiceFacts {
  const facts = policy.service(id);
  return member
    ? { ...facts, permission: memberSwitchMode(member.services, { [id]: facts.permission }, id) ?? 'off' }
    : facts;
}

/**
 * For a member neither the computer's option nor the viewer's wish is looked at.
 */
export const inputPolicyFor = ({ policy }: Sources, { member, prefs }: SessionFacts) =>
  member ? 'strict' : effectiveLiveViewInputPolicy(policy.options().inputPolicy, prefs?.input_policy);

export function isLanDirectAllowed(sources: Sources, session: SessionFacts): boolean {
  const { compat, relayOnly, lanDirect } = sources.policy.options();
  // Either of these rules a direct path out before the PIN, policy and wishes are weighed.
  if (compat || !session.features.includes('ice_dc')) return false;
  // As long as no prefs have come, the viewer's wish counts as false, not as open.
  return liveViewLanDirectAllowed({
    authorized: isAuthorized(session),
    inputPolicy: inputPolicyFor(sources, session),
    relayOnly,
    lanDirect,
    prefsLanDirect: session.prefs?.lan_direct === true,
  });
}
