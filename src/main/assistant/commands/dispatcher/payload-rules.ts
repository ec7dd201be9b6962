// What the payload of each command must look like when it is taken in.
import * as v from 'valibot';
import {
  ConversationReadPayloadSchema,
  MessageSendPayloadSchema,
  UnreadListPayloadSchema,
} from '../../../../shared/assistant/command-payloads';
import type { HubCommandType } from '../../../../shared/assistant/command-types';
import { isRecord } from '../../../../shared/base/identifiers';
import { describeSchemaIssues } from '../../../../shared/base/schema-problems';
import { AppUpdatePayloadSchema } from '../../../../shared/online/hub-frames';

export type Payload = Readonly<Record<string, unknown>>;

const anyObject = v.looseObject({});

/**
 * The Record type makes the compiler demand a schema for each command type. Loose objects let
 * unknown fields through, so 'ai.set_paused' insists only on a boolean `paused`.
 */
const PAYLOADS: Record<HubCommandType, v.GenericSchema<unknown, Payload>> = {
  'message.send': MessageSendPayloadSchema,
  'conversation.read': ConversationReadPayloadSchema,
  'unread.list': UnreadListPayloadSchema,
  'service.list': anyObject,
  'service.reload': anyObject,
  'app.lock': anyObject,
  'app.status': anyObject,
  'ai.set_paused': v.looseObject({ paused: v.boolean() }),
  'app.update': AppUpdatePayloadSchema,
};

/**
 * A left-out payload counts as {}. The default replaces undefined only, so null goes to the
 * `isRecord` test as it is.
 */
export function parsePayload(type: HubCommandType, raw: unknown = {}): { payload: Payload } | { problems: string } {
  if (!isRecord(raw)) return { problems: 'payload: Expected an object' };
  const read = v.safeParse(PAYLOADS[type], raw);
  // Hands on the schema's output, not `raw`, so whatever a schema fills in or converts reaches the
  // later checks.
  return read.success ? { payload: read.output } : { problems: describeSchemaIssues(read) };
}
