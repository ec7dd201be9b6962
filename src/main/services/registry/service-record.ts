// The file that holds the user's services, and what can be saved of a damaged one.
import { isDeepStrictEqual } from 'node:util';
import * as v from 'valibot';
import { INSTANCE_ID_PATTERN, isRecord } from '../../../shared/base/identifiers';
import {
  InstanceIdSchema,
  MAX_SERVICES,
  ServiceAppearanceSchema,
  type ServiceInstance,
  ServiceInstanceSchema,
} from '../../../shared/services/service';
import {
  resolveLiveViewPermission,
  resolveServiceGuard,
  resolveWebPermissions,
} from '../../../shared/services/service-options';
import { frozenRecords } from './frozen-records';

export const MAX_PURGE_IDS = 1_000;

const ServiceSchema = frozenRecords(ServiceInstanceSchema);

export const ServicesFileSchema = v.object({
  version: v.optional(v.literal(1), 1),
  /** In the user's order. */
  services: v.optional(
    v.pipe(
      v.array(ServiceSchema),
      v.maxLength(MAX_SERVICES),
      v.check((services) => new Set(services.map(({ id }) => id)).size === services.length, 'id layanan ganda'),
    ),
    [],
  ),
  /** Removed services whose storage is still to be deleted from the disk. */
  purge: v.optional(v.pipe(v.array(InstanceIdSchema), v.maxLength(MAX_PURGE_IDS)), []),
});
export type ServicesFile = v.InferOutput<typeof ServicesFileSchema>;

/** Frozen, with every default filled in. Throws the problems of an invalid record. */
export const parseService = (raw: unknown): ServiceInstance => v.parse(ServiceSchema, raw);

/** An invalid value of these falls back to its default; an invalid value of any other field loses the record. */
const EXPENDABLE_FIELDS: ReadonlySet<string> = new Set<keyof ServiceInstance>([
  'workspaceId',
  'adblock',
  'badgeStyle',
  'notificationPreview',
  'snoozeUntil',
  'iconDataUrl',
  'liveView',
  'guard',
  'sleep',
  'openLinks',
  'keepSignedIn',
  'pageVisibility',
  'drawnIcon',
]);

/** Takes the place of a damaged one: without any, the service would show its site the real address. */
const LOST_PROFILE_ID = 'net-000000';

type FieldRules = Readonly<Record<string, v.GenericSchema>>;
const isValidField = (rules: FieldRules, field: string, value: unknown) =>
  Object.hasOwn(rules, field) && v.is(rules[field]!, value);

export function salvageInstance(raw: unknown): ServiceInstance | null {
  const whole = v.safeParse(ServiceSchema, raw);
  if (whole.success) return whole.output;
  if (!isRecord(raw)) return null;

  const { appearance, ...fields } = raw;
  const kept = Object.entries(fields).filter(
    ([field, value]) => !EXPENDABLE_FIELDS.has(field) || isValidField(ServiceInstanceSchema.entries, field, value),
  );
  const keptAppearance = Object.entries(isRecord(appearance) ? appearance : {}).filter(([field, value]) =>
    isValidField(ServiceAppearanceSchema.entries, field, value),
  );
  const hasRoute = isValidField(ServiceInstanceSchema.entries, 'networkProfileId', fields['networkProfileId']);
  const repaired = v.safeParse(ServiceSchema, {
    ...Object.fromEntries(kept),
    ...(!hasRoute && { networkProfileId: LOST_PROFILE_ID }),
    appearance: Object.fromEntries(keptAppearance),
  });
  return repaired.success ? repaired.output : null;
}

/** Null when there is nothing to save. */
export function salvageServicesFile(raw: unknown): ServicesFile | null {
  if (!isRecord(raw)) return null;
  const services = new Map<string, ServiceInstance>();
  for (const item of Array.isArray(raw['services']) ? raw['services'] : []) {
    if (services.size === MAX_SERVICES) break;
    const service = salvageInstance(item);
    if (service && !services.has(service.id)) services.set(service.id, service);
  }
  const purge = (Array.isArray(raw['purge']) ? raw['purge'] : []).filter(
    (id): id is string => typeof id === 'string' && INSTANCE_ID_PATTERN.test(id),
  );
  return { version: 1, services: [...services.values()], purge: purge.slice(0, MAX_PURGE_IDS) };
}

/** Permissions that are absent and permissions that are all off are the same choice. */
const withPermissions = (service: ServiceInstance) => ({
  ...service,
  web: resolveWebPermissions(service),
  liveView: resolveLiveViewPermission(service),
  guard: resolveServiceGuard(service),
});

export const sameInstance = (a: ServiceInstance, b: ServiceInstance) =>
  isDeepStrictEqual(withPermissions(a), withPermissions(b));

/** The size of the image in a data address. */
export function dataUrlBytes(url: string): number {
  const base64 = url.slice(url.indexOf(',') + 1);
  const padding = base64.endsWith('==') ? 2 : base64.endsWith('=') ? 1 : 0;
  return Math.max(0, Math.floor((base64.length * 3) / 4) - padding);
}
