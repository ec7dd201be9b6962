// What the payload of each command must look like when it is taken in. Fields that are not named here stay.
import * as v from 'valibot';
import type { HubCommandType } from '../../../../shared/assistant/command-types';
import { codePointLength, isRecord } from '../../../../shared/base/identifiers';
import { describeSchemaIssues } from '../../../../shared/base/schema-problems';
import { wholeNumber } from '../../../../shared/base/schema-rules';
import { AppUpdatePayloadSchema } from '../../../../shared/online/hub-frames';

export type Payload = Readonly<Record<string, unknown>>;

const chatReference = v.pipe(v.string(), v.minLength(1), v.maxLength(512));
const anyObject = v.looseObject({});

const PAYLOADS: Record<HubCommandType, v.GenericSchema<unknown, Payload>> = {
  'message.send': v.looseObject({
    to: chatReference,
    text: v.pipe(
      v.string(),
      v.minLength(1),
      v.check((text) => codePointLength(text) <= 4_096, 'teks lebih dari 4096 karakter'),
    ),
  }),
  'conversation.read': v.looseObject({ chat: chatReference, limit: v.optional(wholeNumber(1, 100)) }),
  'unread.list': v.looseObject({ include_chats: v.optional(v.boolean()) }),
  'service.list': anyObject,
  'service.reload': anyObject,
  'app.lock': anyObject,
  'app.status': anyObject,
  'ai.set_paused': v.looseObject({ paused: v.boolean() }),
  'app.update': AppUpdatePayloadSchema,
};

export function parsePayload(type: HubCommandType, raw: unknown = {}): { payload: Payload } | { problems: string } {
  if (!isRecord(raw)) return { problems: 'payload: Expected an object' };
  const read = v.safeParse(PAYLOADS[type], raw);
  return read.success ? { payload: read.output } : { problems: describeSchemaIssues(read) };
}
