// What an event of the anonymous diagnostics may hold: nothing that names a person, a chat, a page or one of the
// user's services. An event with anything else in it is dropped, never repaired.
import * as v from 'valibot';
import { DateTimeSchema } from '../base/date-time';
import { APP_VERSION_PATTERN, HUB_NAME_PATTERN, INSTANCE_ID_PATTERN, UUID_V4_PATTERN } from '../base/identifiers';
import { crossRule, matching, wholeNumber } from '../base/schema-rules';
import { UPDATE_REJECT_REASONS } from '../online/release-manifest';

const DAY_MS = 24 * 60 * 60_000;

export const TELEMETRY_LIMITS = {
  queueMax: 200,
  maxAgeMs: 7 * DAY_MS,
  uploadIntervalMs: 15 * 60_000,
  uploadBatchMax: 50,
  perDayMax: 100,
  /** The core's own event loop counts as hung when it has not run for the threshold. */
  watchdogIntervalMs: 1_000,
  hangThresholdMs: 5_000,
  /** So many uncaught errors within the window make the application offer a restart. */
  exceptionBurstCount: 3,
  exceptionBurstWindowMs: 10 * 60_000,
  minidumpsKept: 5,
} as const;

export const PROCESS_GONE_REASONS = [
  'clean-exit',
  'abnormal-exit',
  'killed',
  'crashed',
  'oom',
  'launch-failed',
  'integrity-failure',
  'memory-eviction',
] as const;
/** How a chat service showed that it has restricted the user's account. */
export const RESTRICTION_REASONS = ['banner', 'logout', 'invalid_numbers'] as const;

/** The kinds of event, each with the fields that it must have beside the common ones. It may have no others. */
export const TELEMETRY_KIND_FIELDS = {
  session_start: ['uptime_s'],
  unclean_exit: ['target_version'],
  main_exception: ['error_class'],
  main_hang: ['duration_ms'],
  renderer_gone: ['reason', 'exit_code', 'service_type'],
  gpu_gone: ['reason', 'exit_code'],
  child_gone: ['reason', 'exit_code', 'child_type'],
  unresponsive: ['service_type', 'duration_ms'],
  update_rejected: ['reason', 'target_version'],
  restriction_detected: ['service_type', 'reason'],
} as const;
export type TelemetryEventKind = keyof typeof TELEMETRY_KIND_FIELDS;
export const TELEMETRY_EVENT_KINDS = Object.keys(TELEMETRY_KIND_FIELDS) as readonly TelemetryEventKind[];

const appVersion = matching(APP_VERSION_PATTERN);

const extraFields = {
  reason: matching(/^[a-z][a-z0-9_-]{1,31}$/),
  exit_code: wholeNumber(-(2 ** 31), 2 ** 32 - 1),
  service_type: v.pipe(
    v.string(),
    v.regex(HUB_NAME_PATTERN),
    v.check((type) => !INSTANCE_ID_PATTERN.test(type), 'id instance tidak boleh dikirim'),
  ),
  child_type: matching(/^[A-Za-z][A-Za-z0-9_-]{0,31}$/),
  error_class: matching(/^[A-Za-z][A-Za-z0-9_]{0,63}$/),
  duration_ms: wholeNumber(0, DAY_MS),
  uptime_s: wholeNumber(0, Number.MAX_SAFE_INTEGER),
  target_version: appVersion,
};
type ExtraField = keyof typeof extraFields;
const EXTRA_FIELDS = Object.keys(extraFields) as readonly ExtraField[];

const headerFields = {
  at: DateTimeSchema,
  /** Random for each run of the application. */
  session_id: matching(UUID_V4_PATTERN),
  app_version: appVersion,
  platform: v.picklist(['win32', 'linux', 'darwin']),
  arch: v.picklist(['x64', 'arm64', 'ia32']),
  os_version: v.optional(matching(/^\d{1,3}(?:\.\d{1,6}){0,2}$/)),
  channel: v.picklist(['latest', 'beta']),
};

function reasonsOf(kind: TelemetryEventKind): readonly string[] {
  if (kind === 'update_rejected') return UPDATE_REJECT_REASONS;
  return kind === 'restriction_detected' ? RESTRICTION_REASONS : PROCESS_GONE_REASONS;
}

export const DesktopTelemetryEventSchema = v.pipe(
  v.strictObject({
    kind: v.picklist(TELEMETRY_EVENT_KINDS),
    ...headerFields,
    ...v.partial(v.object(extraFields)).entries,
  }),
  crossRule((event, report) => {
    const expected: readonly ExtraField[] = TELEMETRY_KIND_FIELDS[event.kind];
    for (const field of EXTRA_FIELDS) {
      const isPresent = event[field] !== undefined;
      if (isPresent && !expected.includes(field)) report([field], 'field tidak boleh untuk jenis ini');
      if (!isPresent && expected.includes(field)) report([field], 'field wajib');
    }
    if (event.reason !== undefined && !reasonsOf(event.kind).includes(event.reason)) {
      report(['reason'], 'reason tidak dikenal untuk jenis ini');
    }
    if (event.kind === 'session_start' && event.uptime_s !== undefined && event.uptime_s !== 0) {
      report(['uptime_s'], 'session_start: uptime_s = 0');
    }
  }),
);
export type DesktopTelemetryEvent = v.InferOutput<typeof DesktopTelemetryEventSchema>;

type Extras = { [F in ExtraField]: v.InferOutput<(typeof extraFields)[F]> };
type FieldsOf<Kind extends TelemetryEventKind> = Pick<Extras, (typeof TELEMETRY_KIND_FIELDS)[Kind][number]>;
/** What the place of an event knows about it. */
export type TelemetryInput =
  | { kind: 'session_start' }
  | { [Kind in Exclude<TelemetryEventKind, 'session_start'>]: { kind: Kind } & FieldsOf<Kind> }[Exclude<
      TelemetryEventKind,
      'session_start'
    >];
/** What all events of a run have in common, and the time. */
export type TelemetryHeader = { [F in keyof typeof headerFields]: v.InferOutput<(typeof headerFields)[F]> };

export function toTelemetryEvent(input: TelemetryInput, header: TelemetryHeader): DesktopTelemetryEvent | null {
  const start = input.kind === 'session_start' ? { uptime_s: 0 } : {};
  const event = v.safeParse(DesktopTelemetryEventSchema, { ...header, ...input, ...start });
  return event.success ? event.output : null;
}
