// What the events of a team's live stream may hold. Names that could mislead are dropped, and so is each computer or
// channel that breaks a rule.
import * as v from 'valibot';
import { HUB_NAME_PATTERN } from '../../../../shared/base/identifiers';
import { listOf, matching, tolerantList, wholeNumber } from '../../../../shared/base/schema-rules';
import { LIVE_VIEW_PERMISSIONS } from '../../../../shared/services/service';
import {
  TEAM_ACCESS_LAYERS,
  TEAM_NOTICE_EVENTS,
  TEAM_UUID_PATTERN,
  teamDisplayName,
} from '../../../../shared/sharing/team-contract';

const text = (min: number, max: number) => v.pipe(v.string(), v.minLength(min), v.maxLength(max));
const Id = matching(TEAM_UUID_PATTERN);
const ServiceName = matching(HUB_NAME_PATTERN);
const Time = text(20, 40);
/**
 * Accepts any type, so a missing or odd name does not cost the computer or channel its place;
 * `teamDisplayName` makes the text to show.
 */
const Name = v.pipe(
  v.optional(v.unknown(), ''),
  v.transform((name) => teamDisplayName(name, 128)),
);
const Layer = v.nullable(v.picklist(TEAM_ACCESS_LAYERS));

const ChannelAccessSchema = v.object({
  read: v.boolean(),
  send: v.boolean(),
  live_view: v.picklist(LIVE_VIEW_PERMISSIONS),
  blocked: v.object({ read: Layer, send: Layer, live_view: Layer }),
});
/**
 * A bad `unread` becomes 0 and bad access becomes null, which the sidebar reads as no access.
 * `service` and `account` have no such fallback, since they identify the channel.
 */
const ChannelSchema = v.object({
  service: ServiceName,
  account: ServiceName,
  name: Name,
  unread: v.fallback(wholeNumber(0, 1_000_000), 0),
  team_access: v.fallback(v.nullable(ChannelAccessSchema), null),
});
/**
 * Each fallback takes the closed side: a bad `online` counts as offline, and a bad reason becomes
 * `invalid`. Null would say that nothing is hidden and could show the channels as available.
 */
const ComputerSchema = v.object({
  id: Id,
  name: Name,
  online: v.fallback(v.boolean(), false),
  services_hidden_reason: v.fallback(v.nullable(text(0, 64)), 'invalid'),
  services: tolerantList(ChannelSchema, 500),
});

/**
 * A server that does not name the `team` feature fails here, and the stream then ends before any
 * state is read.
 */
export const HelloSchema = v.object({
  stream_id: Id,
  at: Time,
  features: v.pipe(
    listOf(text(0, 64), 0, 16),
    v.check((features) => features.includes('team')),
  ),
});
/**
 * One bad computer is left out, but a bad `version` or `at`, or more than 100 computers, refuses
 * the whole state.
 */
export const StateSchema = v.object({
  version: wholeNumber(0, Number.MAX_SAFE_INTEGER),
  at: Time,
  devices: tolerantList(ComputerSchema, 100),
});
export const NoticeSchema = v.object({ kind: v.literal('team'), at: Time, event: v.picklist(TEAM_NOTICE_EVENTS) });
/**
 * `retry_in_ms` stays unchecked so that a bad value does not lose the reason with it;
 * `teamStreamNext` checks it before use.
 */
export const ByeSchema = v.object({ reason: text(0, 64), at: Time, retry_in_ms: v.optional(v.unknown()) });

export type TeamStreamState = v.InferOutput<typeof StateSchema>;
export type TeamComputer = TeamStreamState['devices'][number];
export type TeamChannel = TeamComputer['services'][number];
export type TeamNoticeEvent = v.InferOutput<typeof NoticeSchema>['event'];

/** Null for what is no JSON or breaks a rule. */
export function readEvent<Schema extends v.GenericSchema>(schema: Schema, data: string): v.InferOutput<Schema> | null {
  // Parsing is part of the schema, so broken JSON is a failed check like any other and does not
  // throw.
  const checked = v.safeParse(v.pipe(v.string(), v.parseJson(), schema), data);
  return checked.success ? (checked.output as v.InferOutput<Schema>) : null;
}
