// The frame with which the hub opens every link. Only the device's id must be right; any other bad field is left out.
import * as v from 'valibot';
import { isDateTime } from '../../../../shared/base/date-time';
import { isRecord } from '../../../../shared/base/identifiers';
import { describeIssues } from '../../../../shared/base/schema-problems';
import { wholeNumber } from '../../../../shared/base/schema-rules';
import { type HelloConfig, parseHelloConfig } from '../../../../shared/online/remote-config';

export type HubLimits = Readonly<{
  maxInflight: number;
  pingIntervalS: number | null;
  maxFrameBytes: number;
  eventsPerMinute: number;
  maxInventoryServices: number;
}>;

export type HubHello = Readonly<{
  deviceId: string;
  serverTime: string | null;
  limits: HubLimits;
  features: readonly string[];
  config: HelloConfig | null;
  /** One for each field that was left out. */
  warnings: readonly string[];
}>;

export const DEFAULT_HUB_LIMITS: HubLimits = Object.freeze({
  maxInflight: 200,
  pingIntervalS: null,
  maxFrameBytes: 1_048_576,
  eventsPerMinute: 60,
  maxInventoryServices: 100,
});

const LIMIT_RULES = [
  ['maxInflight', 'max_inflight', wholeNumber(1, 1_000_000)],
  ['pingIntervalS', 'ping_interval_s', wholeNumber(1, 3_600)],
  ['maxFrameBytes', 'max_frame_bytes', wholeNumber(4_096, 67_108_864)],
  ['eventsPerMinute', 'events_per_minute', wholeNumber(1, 1_000_000)],
  ['maxInventoryServices', 'max_inventory_services', wholeNumber(1, 100_000)],
] as const;

const DeviceSchema = v.object({ device_id: v.pipe(v.string(), v.minLength(1), v.maxLength(128)) });
const FeaturesSchema = v.pipe(v.array(v.pipe(v.string(), v.maxLength(64))), v.maxLength(64));

export const isHubTime = (value: unknown): value is string => typeof value === 'string' && isDateTime(value);

export function parseHello(
  frame: Record<string, unknown>,
): { kind: 'hello'; hello: HubHello } | { kind: 'invalid'; type: 'hello'; reason: string } {
  const device = v.safeParse(DeviceSchema, frame);
  if (!device.success) return { kind: 'invalid', type: 'hello', reason: describeIssues(device) };

  const warnings: string[] = [];
  function field<T>(raw: unknown, read: (raw: unknown) => T | null, warning: string): T | null {
    if (raw === undefined) return null;
    const value = read(raw);
    if (value === null) warnings.push(warning);
    return value;
  }

  const serverTime = field(frame['server_time'], (raw) => (isHubTime(raw) ? raw : null), 'server_time tidak valid');
  const given = field(frame['limits'], (raw) => (isRecord(raw) ? raw : null), 'limits bukan objek') ?? {};
  const limits = { ...DEFAULT_HUB_LIMITS };
  for (const [name, wireName, rule] of LIMIT_RULES) {
    const value = field(given[wireName], (raw) => (v.is(rule, raw) ? raw : null), `limits.${wireName} tidak valid`);
    if (value !== null) limits[name] = value;
  }
  const features = field(frame['features'], (raw) => (v.is(FeaturesSchema, raw) ? raw : null), 'features tidak valid');
  const config = field(frame['config'], parseHelloConfig, 'config tidak valid');

  const deviceId = device.output.device_id;
  return { kind: 'hello', hello: { deviceId, serverTime, limits, features: features ?? [], config, warnings } };
}
