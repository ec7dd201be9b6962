// What travels of a service's record and of its network profile. A field that breaks its rule is dropped by itself.
import * as v from 'valibot';
import { wholeNumber } from '../../../../shared/base/schema-rules';
import {
  TRANSFER_APPEARANCE_FIELDS,
  TRANSFER_MAX_ICON_BYTES,
  TRANSFER_SERVICE_FIELDS,
} from '../../../../shared/online/transfer-contract';
import {
  MAX_BYPASS_RULES,
  MAX_PROFILE_NAME_CHARS,
  NETWORK_PROFILE_TYPES,
  type NetworkProfile,
  type ProfileInput,
  WIREGUARD_MAX_BYTES,
} from '../../../../shared/privacy/network-profile';
import {
  ADBLOCK_MODES,
  BADGE_STYLES,
  IconDataUrlSchema,
  MAX_URL_LENGTH,
  MAX_ZOOM,
  MIN_ZOOM,
  NameSchema,
  NetworkProfileIdSchema,
  NOTIFICATION_PREVIEWS,
  type ServiceInstance,
  UnreadRegexSchema,
} from '../../../../shared/services/service';
import { jsonBytesOf, listOf, parseJsonAs, text } from '../value-rules';
import { refuseDamaged } from './package-errors';

const orDropped = <Schema extends v.GenericSchema>(schema: Schema) => v.fallback(v.optional(schema), undefined);
const orNull = <Schema extends v.GenericSchema>(schema: Schema) => v.nullish(schema, null);
const trimmed = (max: number) => v.pipe(v.string(), v.trim(), text(1, max));

const Icon = v.pipe(
  IconDataUrlSchema,
  v.check((url) => Buffer.byteLength(url.slice(url.indexOf(',') + 1), 'base64') <= TRANSFER_MAX_ICON_BYTES),
);
const FieldsSchema = v.object({
  type: v.string(),
  name: orDropped(NameSchema),
  url: orDropped(text(1, MAX_URL_LENGTH)),
  enabled: orDropped(v.boolean()),
  muted: orDropped(v.boolean()),
  showBadge: orDropped(v.boolean()),
  zoom: orDropped(v.pipe(v.number(), v.minValue(MIN_ZOOM), v.maxValue(MAX_ZOOM))),
  customUnreadRegex: orDropped(UnreadRegexSchema),
  adblock: orDropped(v.picklist(ADBLOCK_MODES)),
  appearance: orDropped(
    v.object({
      forceDark: orDropped(v.boolean()),
      userAgent: orDropped(text(1, 512)),
      acceptLanguage: orDropped(text(1, 128)),
    }),
  ),
  badgeStyle: orDropped(v.picklist(BADGE_STYLES)),
  notificationPreview: orDropped(v.picklist(NOTIFICATION_PREVIEWS)),
  iconDataUrl: orDropped(Icon),
});
const NetworkSchema = v.object({
  profile: v.object({
    id: NetworkProfileIdSchema,
    name: trimmed(MAX_PROFILE_NAME_CHARS),
    type: v.picklist(NETWORK_PROFILE_TYPES),
    host: orNull(trimmed(253)),
    port: orNull(wholeNumber(1, 65_535)),
    username: orNull(text(0, 256)),
    bypass: v.optional(listOf(text(1, 253), 0, MAX_BYPASS_RULES), []),
    timezone: orNull(text(1, 64)),
    acceptLanguage: orNull(text(1, 128)),
  }),
  secrets: v.fallback(
    v.nullable(v.object({ password: orNull(text(0, 1_024)), wireguardConfig: orNull(text(0, WIREGUARD_MAX_BYTES)) })),
    null,
  ),
});
const ConfigSchema = v.object({
  v: v.literal(1),
  config: FieldsSchema,
  network: v.fallback(v.nullable(NetworkSchema), null),
});
export type NetworkPart = v.InferOutput<typeof NetworkSchema>;
export type ServiceConfig = v.InferOutput<typeof ConfigSchema>;

const pick = <T extends object>(from: T, keys: readonly (keyof T)[]) =>
  Object.fromEntries(keys.map((key) => [key, from[key]]));

export function profileForTransfer(profile: NetworkProfile): NetworkPart['profile'] {
  const { id, name, type, host, port, username, bypass, timezone, acceptLanguage } = profile;
  return { id, name, type, host, port, username, bypass: [...bypass], timezone, acceptLanguage };
}

export function buildConfigJson(service: ServiceInstance, network: NetworkPart | null): Buffer {
  const config = {
    ...pick(service, TRANSFER_SERVICE_FIELDS),
    appearance: pick(service.appearance, TRANSFER_APPEARANCE_FIELDS),
    iconDataUrl: v.is(Icon, service.iconDataUrl) ? service.iconDataUrl : null,
  };
  return jsonBytesOf({ v: 1, config, network });
}

export function parseConfigJson(bytes: Buffer, type: string): ServiceConfig {
  const parsed = parseJsonAs(ConfigSchema, bytes);
  return parsed?.config.type === type ? parsed : refuseDamaged('config.json tidak sah');
}

export function profileInputOf({ profile: { id: _, ...fields }, secrets }: NetworkPart): ProfileInput {
  const { password, wireguardConfig } = secrets ?? {};
  return { ...fields, ...(password && { password }), ...(wireguardConfig && { wireguardConfig }) };
}
