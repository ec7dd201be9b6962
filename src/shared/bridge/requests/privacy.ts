// Requests of the app lock, the privacy screen, and the routes and filters of the services' traffic.
import * as v from 'valibot';
import type { BiometricAvailability, LockAttemptResult, LockChangeResult, LockStatus } from '../../privacy/lock-status';
import { MARKET_INTERVALS, MARKET_QUOTES, MarketSymbolSchema, type MarketView } from '../../privacy/market';
import type {
  NetworkProfile,
  NetworkProfileStatuses,
  ProfileTestResult,
  WireguardImport,
} from '../../privacy/network-profile';
import type { PrivacyExitResult, PrivacyScreenStatus } from '../../privacy/privacy-screen-status';
import type { PrivacyStats } from '../../privacy/privacy-stats';
import { InstanceIdSchema, NetworkProfileIdSchema } from '../../services/service';
import { idArg, LockSecretSchema, noArguments, type RequestArguments, text, trimmedText } from './argument-rules';

export const UnlockOptionsSchema = v.strictObject({
  /** Opened in the same step. */
  alsoService: v.optional(InstanceIdSchema),
});
export const LockTargetSchema = v.variant('kind', [
  v.strictObject({ kind: v.literal('app'), alsoService: v.optional(InstanceIdSchema) }),
  v.strictObject({ kind: v.literal('service'), id: InstanceIdSchema }),
]);

export const PrivacyScreenAuthSchema = v.variant('method', [
  v.strictObject({ method: v.literal('pin'), secret: LockSecretSchema }),
  v.strictObject({ method: v.literal('biometric') }),
]);
export const MarketRequestSchema = v.strictObject({
  quote: v.optional(v.picklist(MARKET_QUOTES)),
  klines: v.optional(v.nullable(MarketSymbolSchema)),
  interval: v.optional(v.picklist(MARKET_INTERVALS)),
});

const optionalText = (min: number, max: number) => v.optional(v.nullable(text(min, max)));
export const NetworkProfileInputSchema = v.strictObject({
  name: trimmedText(1, 64),
  type: v.picklist(['http', 'https', 'socks5', 'wireguard']),
  host: v.optional(v.nullable(trimmedText(1, 253))),
  port: v.optional(v.nullable(v.pipe(v.number(), v.integer(), v.minValue(1), v.maxValue(65_535)))),
  username: optionalText(0, 256),
  password: optionalText(0, 1_024),
  wireguardConfig: optionalText(0, 16_384),
  bypass: v.optional(v.pipe(v.array(text(1, 253)), v.maxLength(100))),
  timezone: optionalText(1, 64),
  acceptLanguage: optionalText(1, 128),
  /** Stands for a configuration that the core has read from a file; its keys never enter the page. */
  wireguardImportToken: v.optional(v.pipe(v.string(), v.regex(/^wgi-[0-9a-f]{32}$/, 'token impor tidak valid'))),
});
export const NetworkRemoveOptionsSchema = v.strictObject({ reassignTo: v.nullable(NetworkProfileIdSchema) });

export const privacyArguments = {
  'lock:status': noArguments,
  'lock:lockNow': noArguments,
  'lock:biometricStatus': noArguments,
  'lock:configure': v.strictTuple([
    v.strictObject({
      method: v.picklist(['password', 'pin']),
      secret: LockSecretSchema,
      currentSecret: v.optional(LockSecretSchema),
    }),
  ]),
  'lock:disable': v.strictTuple([LockSecretSchema]),
  'lock:unlock': v.strictTuple([LockSecretSchema, v.optional(UnlockOptionsSchema)]),
  'lock:unlockWithBiometric': v.strictTuple([LockTargetSchema]),
  'lock:setBiometric': v.strictTuple([v.boolean(), v.nullable(LockSecretSchema)]),
  'lock:setServiceLocked': v.strictTuple([InstanceIdSchema, v.boolean(), v.nullable(LockSecretSchema)]),
  'lock:lockService': idArg,
  'lock:unlockService': v.strictTuple([InstanceIdSchema, LockSecretSchema]),

  'privacyScreen:status': noArguments,
  'privacyScreen:enter': noArguments,
  'privacyScreen:toggle': noArguments,
  'privacyScreen:exit': v.strictTuple([v.nullable(PrivacyScreenAuthSchema)]),
  'privacyScreen:market': v.strictTuple([MarketRequestSchema]),

  'network:list': noArguments,
  'network:statuses': noArguments,
  'network:importWireguard': noArguments,
  'network:create': v.strictTuple([NetworkProfileInputSchema]),
  'network:update': v.strictTuple([NetworkProfileIdSchema, NetworkProfileInputSchema]),
  'network:remove': v.strictTuple([NetworkProfileIdSchema, v.optional(NetworkRemoveOptionsSchema)]),
  'network:test': v.strictTuple([NetworkProfileIdSchema]),
  /** The draft may use the stored secrets of the profile that it is an edited form of. */
  'network:testDraft': v.strictTuple([NetworkProfileInputSchema, v.optional(v.nullable(NetworkProfileIdSchema))]),

  'privacy:stats': noArguments,
} satisfies RequestArguments<'lock' | 'privacyScreen' | 'network' | 'privacy'>;

export type PrivacyAnswers = {
  'lock:status': LockStatus;
  'lock:lockNow': void;
  'lock:biometricStatus': BiometricAvailability;
  'lock:configure': LockChangeResult;
  'lock:disable': LockChangeResult;
  'lock:unlock': LockAttemptResult;
  'lock:unlockWithBiometric': LockAttemptResult;
  'lock:setBiometric': LockAttemptResult;
  'lock:setServiceLocked': LockAttemptResult;
  'lock:lockService': LockStatus;
  'lock:unlockService': LockAttemptResult;

  'privacyScreen:status': PrivacyScreenStatus;
  'privacyScreen:enter': PrivacyScreenStatus;
  'privacyScreen:toggle': PrivacyScreenStatus;
  'privacyScreen:exit': PrivacyExitResult;
  'privacyScreen:market': MarketView;

  'network:list': readonly NetworkProfile[];
  'network:statuses': NetworkProfileStatuses;
  'network:importWireguard': WireguardImport | null;
  'network:create': NetworkProfile;
  'network:update': NetworkProfile;
  'network:remove': void;
  'network:test': ProfileTestResult;
  'network:testDraft': ProfileTestResult;

  'privacy:stats': PrivacyStats;
};

export type PrivacyEvents = {
  'lock:changed': LockStatus;
  'privacyScreen:changed': PrivacyScreenStatus;
  'privacyScreen:exitRequested': { readonly at: string };
  'privacyScreen:marketChanged': MarketView;
  'network:changed': readonly NetworkProfile[];
  'network:statusChanged': NetworkProfileStatuses;
  'privacy:statsChanged': PrivacyStats;
};
