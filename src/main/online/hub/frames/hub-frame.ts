// Turns one text from the hub into a record that is tagged with its kind. Never throws.
import * as v from 'valibot';
import { parseAutomationPolicyFrame } from '../../../../shared/assistant/policy-frame';
import { attempt } from '../../../../shared/base/attempt';
import { isRecord } from '../../../../shared/base/identifiers';
import { describeIssues } from '../../../../shared/base/schema-problems';
import { wholeNumber } from '../../../../shared/base/schema-rules';
import { parseUpdateAvailableFrame } from '../../../../shared/online/hub-frames';
import { parseConfigChangedFrame } from '../../../../shared/online/remote-config';
import { parseLiveViewHubFrame } from '../../../../shared/sharing/live-view-frames';
import { parseInboxAckFrame, parseInboxWatchFrame } from '../inbox/inbox-frames';
import { LowerCasedUuidSchema, parseCommand } from './command';
import { byteLength } from './frame-text';
import { parseHello } from './hello';

export type HubFrame = ReturnType<typeof parseHubFrame>;

const text = (min: number, max: number) => v.pipe(v.string(), v.minLength(min), v.maxLength(max));
/** A field that reads as absent when it breaks its rule. */
const lenient = <Schema extends v.GenericSchema>(schema: Schema) => v.fallback(v.nullable(schema), null);

const EnvelopeSchema = v.pipe(v.custom<Record<string, unknown>>(isRecord), v.object({ type: text(1, 64) }));
const ResultAckSchema = v.object({ command_id: LowerCasedUuidSchema, applied: v.optional(v.boolean(), true) });
const AboutCommandSchema = v.object({ command_id: LowerCasedUuidSchema });
const EventAckSchema = v.object({ event_id: text(1, 128), status: text(1, 64), message: lenient(text(0, 4_096)) });
const RejectionSchema = v.object({ index: v.pipe(v.number(), v.integer()), reason: v.fallback(text(0, 2_048), '') });
const InventoryAckSchema = v.object({
  accepted: lenient(wholeNumber(0, Number.MAX_SAFE_INTEGER)),
  rejected: lenient(v.pipe(v.array(RejectionSchema), v.maxLength(10_000))),
  status: lenient(v.picklist(['accepted', 'unchanged', 'rate_limited'])),
  retry_after_s: lenient(v.pipe(v.number(), v.gtValue(0), v.maxValue(86_400))),
});

const invalid = (type: string | null, reason: string) => ({ kind: 'invalid', type, reason }) as const;

export function parseHubFrame(raw: string) {
  let frame: Record<string, unknown>;
  try {
    frame = JSON.parse(raw);
  } catch {
    return invalid(null, 'JSON rusak');
  }
  const envelope = v.safeParse(EnvelopeSchema, frame);
  if (!envelope.success) return invalid(null, describeIssues(envelope));
  const { type } = envelope.output;
  if (frame['v'] !== 1) {
    // An object whose `toString` is no function cannot be written as text.
    const version = attempt(
      () => String(frame['v']),
      () => '?',
    );
    return { kind: 'unknown', type: `${type}@v${version.slice(0, 32)}` } as const;
  }
  try {
    return parseBody(type, frame, raw);
  } catch {
    // The validator writes out a value that it refuses, and a value can be made so that this fails.
    return invalid(type, 'bentuk tidak sah');
  }
}

function parseBody(type: string, frame: Record<string, unknown>, raw: string) {
  switch (type) {
    case 'hello':
      return parseHello(frame);
    case 'command':
      return parseCommand(frame);
    case 'account_changed':
      return { kind: 'account_changed' } as const;
    case 'sync_changed':
      return { kind: 'sync_changed' } as const;
    case 'result_ack': {
      const read = v.safeParse(ResultAckSchema, frame);
      if (!read.success) return invalid(type, describeIssues(read));
      return { kind: type, commandId: read.output.command_id, applied: read.output.applied } as const;
    }
    case 'command_abandoned':
    case 'command_revoked': {
      const read = v.safeParse(AboutCommandSchema, frame);
      return read.success
        ? ({ kind: type, commandId: read.output.command_id } as const)
        : invalid(type, describeIssues(read));
    }
    case 'inventory_ack': {
      const { accepted, rejected, status, retry_after_s } = v.parse(InventoryAckSchema, frame);
      return { kind: type, accepted, rejected: rejected ?? [], status, retryAfterS: retry_after_s } as const;
    }
    case 'event_ack': {
      const read = v.safeParse(EventAckSchema, frame);
      if (!read.success) return invalid(type, describeIssues(read));
      const { event_id, status, message } = read.output;
      return { kind: type, eventId: event_id, status, message } as const;
    }
    case 'live_view': {
      const read = parseLiveViewHubFrame(frame, byteLength(raw));
      if (read.ok) return { kind: type, frame: read.frame } as const;
      return { kind: 'live_view_ignored', reason: read.reason, detail: read.detail } as const;
    }
    case 'update_available': {
      const read = parseUpdateAvailableFrame(frame);
      return read ? ({ kind: type, frame: read } as const) : invalid(type, 'bentuk tidak sah');
    }
    case 'automation_policy': {
      const read = parseAutomationPolicyFrame(frame, byteLength(raw));
      if (!read.ok) return invalid(type, `${read.reason}: ${read.detail}`.slice(0, 300));
      return { kind: type, frame: read.frame, clamped: read.clamped } as const;
    }
    case 'inbox_watch': {
      const read = parseInboxWatchFrame(frame);
      return read ? ({ kind: type, frame: read } as const) : invalid(type, 'bentuk tidak sah');
    }
    case 'inbox_ack': {
      const read = parseInboxAckFrame(frame);
      return read ? ({ kind: type, frame: read } as const) : invalid(type, 'bentuk/status tidak sah');
    }
    case 'config_changed': {
      const read = parseConfigChangedFrame(frame, byteLength(raw));
      if (!read.ok)
        return { kind: 'config_changed_ignored', reason: read.reason, detail: read.detail.slice(0, 300) } as const;
      const { scope, topics, spreadMs, ignored } = read;
      return { kind: type, scope, topics, spreadMs, ignored } as const;
    }
    default:
      return { kind: 'unknown', type } as const;
  }
}
