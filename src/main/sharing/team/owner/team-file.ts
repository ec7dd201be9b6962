// The record in team.json: the switch for team access, each member's PIN, and whose dashboard the panel has open.
import * as v from 'valibot';
import { isRecord } from '../../../../shared/base/identifiers';
import { hasRepeats, listOf, matching, wholeNumber } from '../../../../shared/base/schema-rules';
import { LIVE_VIEW_LIMITS } from '../../../../shared/sharing/live-view-limits';
import { TEAM_LIMITS, TEAM_UUID_PATTERN } from '../../../../shared/sharing/team-contract';
import { PinRecordSchema } from '../../live-view/pin/pin-record';

const Id = matching(TEAM_UUID_PATTERN);
const Time = wholeNumber(0, Number.MAX_SAFE_INTEGER);
const Digest = matching(/^[0-9a-f]{64}$/);

const MemberSchema = v.object({
  pin: v.nullable(PinRecordSchema),
  failures: listOf(Time, 0, LIVE_VIEW_LIMITS.pinAbuseFailures),
  lockedUntil: v.nullable(Time),
});
const KnownMembers = v.nullable(
  v.pipe(
    listOf(Id, 0, TEAM_LIMITS.rosterMax),
    v.check((ids) => !hasRepeats(ids)),
  ),
);

export const TeamFileSchema = v.object({
  v: v.literal(1),
  enabled: v.boolean(),
  members: v.pipe(
    v.record(Id, MemberSchema),
    v.check((members) => Object.keys(members).length <= TEAM_LIMITS.memberPinsMax),
  ),
  knownMembers: KnownMembers,
  panelOwner: v.nullable(Digest),
  panelSession: v.optional(v.nullable(Digest), null),
});
export type TeamFile = v.InferOutput<typeof TeamFileSchema>;
export type TeamMemberRecord = TeamFile['members'][string];

export const noMember = (): TeamMemberRecord => ({ pin: null, failures: [], lockedUntil: null });
export const newTeamFile = (): TeamFile => ({
  v: 1,
  enabled: true,
  members: {},
  knownMembers: null,
  panelOwner: null,
  panelSession: null,
});

const orNull = <Schema extends v.GenericSchema>(schema: Schema, raw: unknown): v.InferOutput<Schema> | null => {
  const checked = v.safeParse(schema, raw);
  return checked.success ? checked.output : null;
};

/** What is damaged closes a door: a switch that cannot be read is off, and a damaged PIN is none. */
export function salvageTeamFile(raw: unknown): TeamFile | null {
  if (!isRecord(raw)) return null;
  const members = isRecord(raw['members']) ? Object.entries(raw['members']).slice(0, TEAM_LIMITS.memberPinsMax) : [];
  return {
    v: 1,
    enabled: raw['enabled'] === true,
    members: Object.fromEntries(
      members.filter(([id, member]) => v.is(Id, id) && v.is(MemberSchema, member)),
    ) as TeamFile['members'],
    knownMembers: orNull(KnownMembers, raw['knownMembers']),
    panelOwner: orNull(Digest, raw['panelOwner']),
    panelSession: orNull(Digest, raw['panelSession']),
  };
}
