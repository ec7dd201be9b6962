// The team member behind a session of live view, as the hub describes them.
import * as v from 'valibot';
import { HUB_NAME_PATTERN, UUID_PATTERN } from '../base/identifiers';
import { hasRepeats, listOf, matching } from '../base/schema-rules';
import type { ServiceLiveView } from '../services/service';
import { effectiveLiveViewMode, LIVE_VIEW_MODES, type LiveViewMode } from './live-view-vocabulary';
import { TEAM_LIMITS } from './team-contract';

const ViewerMemberSchema = v.object({
  id: v.pipe(matching(UUID_PATTERN), v.toLowerCase()),
  services: listOf(
    v.object({ account: matching(HUB_NAME_PATTERN), mode: v.picklist(LIVE_VIEW_MODES) }),
    1,
    TEAM_LIMITS.viewerServicesMax,
  ),
});
export type ViewerMember = v.InferOutput<typeof ViewerMemberSchema>;

/** No member: the owner's own session. */
export function parseViewerMember(
  raw: unknown,
  accountId: string,
  sessionAccount: string,
): { ok: true; member: ViewerMember | null } | { ok: false } {
  if (raw === undefined || raw === null) return { ok: true, member: null };
  const { success, output: member } = v.safeParse(ViewerMemberSchema, raw);
  if (!success || member.id === accountId.toLowerCase()) return { ok: false };
  const accounts = member.services.map(({ account }) => account);
  return accounts.includes(sessionAccount) && !hasRepeats(accounts) ? { ok: true, member } : { ok: false };
}

/** The lower of what the team gives the member and what this PC allows. */
export function memberSwitchMode(
  services: ViewerMember['services'],
  local: Readonly<Record<string, ServiceLiveView>>,
  target: string,
): LiveViewMode | null {
  const given = services.find(({ account }) => account === target);
  return given && Object.hasOwn(local, target) ? effectiveLiveViewMode(given.mode, local[target]!) : null;
}
