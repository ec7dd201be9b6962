// A command as the hub sends it. What only the dispatcher can judge is marked, so that it is refused with an answer.
import * as v from 'valibot';
import type { HubCommand } from '../../../../shared/assistant/hub-command';
import { DateTimeSchema } from '../../../../shared/base/date-time';
import { UUID_PATTERN } from '../../../../shared/base/identifiers';
import { describeIssues } from '../../../../shared/base/schema-problems';
import { isHubTime } from './hello';

export const LowerCasedUuidSchema = v.pipe(v.string(), v.regex(UUID_PATTERN), v.toLowerCase());

const name = v.nullish(v.pipe(v.string(), v.maxLength(128)));
const anything = v.optional(v.unknown());
const ActorSchema = v.object({ kind: v.literal('member'), id: LowerCasedUuidSchema });
const CommandFrameSchema = v.object({
  command: v.object({
    command_id: LowerCasedUuidSchema,
    type: v.pipe(v.string(), v.minLength(1), v.maxLength(64)),
    service: name,
    account: name,
    expires_at: DateTimeSchema,
    payload: anything,
    delivered_at: anything,
    abandoned: anything,
    origin: anything,
    actor: anything,
  }),
});

export function parseCommandActor(present: boolean, raw: unknown): HubCommand['actor'] {
  if (!present || raw === null) return { ok: true, actor: null };
  const read = v.safeParse(ActorSchema, raw);
  return read.success ? { ok: true, actor: read.output } : { ok: false };
}

export function parseCommand(
  frame: unknown,
): { kind: 'command'; command: HubCommand } | { kind: 'invalid'; type: 'command'; reason: string } {
  const read = v.safeParse(CommandFrameSchema, frame);
  if (!read.success) return { kind: 'invalid', type: 'command', reason: describeIssues(read) };
  const sent = read.output.command;
  const origin = sent.origin ?? 'ai';
  const deliveredAt = sent.delivered_at ?? null;
  const command: HubCommand = {
    commandId: sent.command_id,
    type: sent.type,
    service: sent.service || null,
    account: sent.account || null,
    payload: sent.payload === undefined ? {} : sent.payload,
    expiresAt: sent.expires_at,
    expiresAtMs: Date.parse(sent.expires_at),
    deliveredAt: deliveredAt === null || isHubTime(deliveredAt) ? deliveredAt : 'invalid',
    isAbandoned: sent.abandoned === true,
    origin: origin === 'ai' || origin === 'web' ? origin : 'unknown',
    actor: parseCommandActor(sent.actor !== undefined, sent.actor),
  };
  return { kind: 'command', command };
}
