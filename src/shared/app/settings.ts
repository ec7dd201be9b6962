// The user's configuration of the whole application: the record in `settings.json`.
//
// Fields without a default here stay absent until somebody chooses; the `resolve…` functions below tell
// what an absent one counts as. Filling them in would make an old file look changed.
import * as v from 'valibot';
import { deepFreeze } from '../base/deep-freeze';
import { deepMerge } from '../base/deep-merge';
import { crossRule } from '../base/schema-rules';
import { type PrivacyShortcutPlatform, validatePrivacyShortcut } from '../privacy/privacy-shortcut';
import { ACCENTS } from './accents';
import { type DeepPartial, patchSchemaOf } from './settings-patch';

// Ctrl+Esc would be the obvious choice, but it opens the Start menu of Windows.
export const DEFAULT_PRIVACY_SHORTCUT = 'Ctrl+`';
export const DEFAULT_WATCHLIST: readonly string[] = ['BTC', 'ETH', 'BNB', 'SOL', 'XRP', 'DOGE', 'ADA', 'TRX'];
export const MAX_WATCHLIST = 20;
export const MARKET_SYMBOL_PATTERN = /^[A-Z0-9]{2,10}$/;
export const MARKET_REFRESH_MS = 20_000;
export const AUTO_SLEEP_MINUTES = { default: 30, min: 10, max: 240 } as const;

export const LIVE_VIEW_INPUT_POLICIES = ['shared', 'strict'] as const;
export type LiveViewInputPolicy = (typeof LIVE_VIEW_INPUT_POLICIES)[number];

const flag = (byDefault: boolean) => v.optional(v.boolean(), byDefault);
const flagOrAbsent = () => v.optional(v.boolean());
const whole = (min: number, max: number) => v.pipe(v.number(), v.integer(), v.minValue(min), v.maxValue(max));
const text = (min: number, max: number) => v.pipe(v.string(), v.minLength(min), v.maxLength(max));
const choice = <const T extends readonly [string, ...string[]]>(options: T, byDefault: T[number]) =>
  v.optional(v.picklist(options), byDefault);
const timeOfDay = (byDefault: string) =>
  v.optional(v.pipe(v.string(), v.regex(/^([01]\d|2[0-3]):[0-5]\d$/, 'format HH:MM')), byDefault);
const idOrNull = () => v.optional(v.nullable(v.pipe(v.string(), v.maxLength(64))), null);

/** A sub-record that is always there: an absent one takes all its defaults. */
function filled<const E extends v.ObjectEntries>(entries: E) {
  const record = v.object(entries);
  return v.optional(record, {} as v.InferInput<typeof record>);
}

export const LockSettingsSchema = v.object({
  enabled: flag(false), // a secret is set; the secret itself lives in a file of the lock
  autoLockMinutes: v.optional(whole(0, 240), 15), // 0 never locks
  lockOnStart: flag(true),
  lockOnSystemLock: flag(true),
  hideNotificationContent: flag(true),
  allowAiWhileLocked: flag(true),
  app: flag(true), // false locks only the services below, never the application
  services: v.optional(v.pipe(v.array(text(1, 64)), v.maxLength(100)), []),
  biometric: flag(false),
  serviceRelock: choice(['with_app', 'on_leave'], 'with_app'),
  serviceNotifications: choice(['hidden', 'muted'], 'hidden'),
  pinAutoSubmit: flagOrAbsent(),
  biometricAutoPrompt: flagOrAbsent(),
  unlockActiveWithApp: flagOrAbsent(),
});

export const LiveViewSettingsSchema = v.object({
  enabled: flag(false),
  allowWhileLocked: flag(false),
  relayOnly: flag(false),
  inputPolicy: v.optional(v.picklist(LIVE_VIEW_INPUT_POLICIES)),
  newServicePermission: v.optional(v.picklist(['off', 'view', 'control'])),
  lanDirect: flagOrAbsent(),
  compat: flagOrAbsent(),
  permissionsPromptSeen: flagOrAbsent(),
});

export const DiagnosticsSettingsSchema = v.object({
  telemetry: flag(true),
  telemetryNoticeSeen: flag(false),
});

const chosenDevice = () => v.optional(v.nullable(v.object({ label: text(1, 256) })), null);

export const CallsSettingsSchema = v.object({
  screenShare: filled({
    enabled: flag(true),
    serviceSources: flag(true),
    indicatorPill: flag(true),
    stopOnLock: flag(true),
  }),
  detect: filled({ enabled: flag(true), keepAwake: flag(true) }),
  web: filled({ notify: flag(true), callerName: flag(true) }),
  fullscreen: flag(true),
  devices: filled({ audioInput: chosenDevice(), videoInput: chosenDevice(), audioOutput: chosenDevice() }),
});

export const SettingsSchema = v.object({
  language: choice(['system', 'id', 'en'], 'system'),
  theme: choice(['system', 'dark', 'light'], 'dark'),
  launchAtStartup: flag(false),
  startMinimized: flag(false),
  closeToTray: flag(true),
  notifications: filled({ enabled: flag(true), sound: flag(true), showPreview: flag(true) }),
  doNotDisturb: filled({
    enabled: flag(false),
    scheduleEnabled: flag(false),
    from: timeOfDay('22:00'), // local time; the window may cross midnight
    to: timeOfDay('07:00'),
  }),
  hibernation: filled({
    enabled: flag(false), // a hibernated service receives no messages until it is opened again
    afterMinutes: v.optional(whole(5, 240), 30),
  }),
  spellcheck: filled({
    enabled: flag(true),
    languages: v.optional(v.pipe(v.array(text(2, 16)), v.maxLength(5)), ['id', 'en-US']),
  }),
  updates: filled({
    auto: flag(true),
    notifyOs: flag(true),
    autoInstallIdle: flag(true),
    beta: flagOrAbsent(),
  }),
  ai: filled({
    enabled: flag(true),
    sendPerMinute: v.optional(whole(1, 60), 10),
    sendPerHour: v.optional(whole(1, 1000), 120),
    notifyOnCommand: flag(true),
    forwardIncoming: flag(false),
  }),
  sidebar: filled({ compact: flag(false) }),
  hardwareAcceleration: flag(true), // read once at start
  appearance: filled({
    accent: choice(ACCENTS, 'violet'),
    density: choice(['comfortable', 'compact'], 'comfortable'),
    sidebarLabels: flag(false),
    reduceMotion: choice(['system', 'on', 'off'], 'system'),
  }),
  lock: v.optional(LockSettingsSchema, {}),
  privacy: filled({ adblock: flag(false), blockTrackers: flag(true), webrtcProtection: flag(true) }),
  network: filled({ defaultProfileId: idOrNull() }), // null is the system's network
  downloads: filled({ askWhereToSave: flag(false) }),
  globalShortcut: filled({
    enabled: flag(false),
    accelerator: v.optional(text(1, 64), 'CommandOrControl+Shift+Space'),
  }),
  workspaces: filled({ activeId: idOrNull() }), // null shows all services
  session: filled({ restoreLastService: flag(true), lastServiceId: idOrNull() }),
  sync: filled({ auto: flag(true), includeNetworkSecrets: flag(false) }),
  services: filled({
    clickWakes: flag(false),
    autoSleepOnDemand: flagOrAbsent(),
    onDemandSleepMinutes: v.optional(whole(AUTO_SLEEP_MINUTES.min, AUTO_SLEEP_MINUTES.max)),
  }),
  privacyScreen: filled({
    enabled: flag(false),
    shortcut: v.optional(text(1, 64), DEFAULT_PRIVACY_SHORTCUT),
    global: flag(false),
    exitRequiresAuth: flag(false),
    notifications: choice(['hold', 'generic'], 'hold'),
    keepAiRunning: flag(true),
    watchlist: v.optional(
      v.pipe(v.array(v.pipe(v.string(), v.regex(MARKET_SYMBOL_PATTERN))), v.maxLength(MAX_WATCHLIST)),
      () => [...DEFAULT_WATCHLIST],
    ),
    quote: choice(['IDR', 'USDT'], 'IDR'),
  }),
  webControl: filled({
    enabled: flag(false),
    initialized: flag(false), // it was switched on at least once
  }),
  liveView: v.optional(LiveViewSettingsSchema),
  diagnostics: v.optional(DiagnosticsSettingsSchema),
  calls: v.optional(CallsSettingsSchema),
});

export type Settings = v.InferOutput<typeof SettingsSchema>;
export type LockSettings = Settings['lock'];
export type CallsSettings = v.InferOutput<typeof CallsSettingsSchema>;
export type SettingsPatch = DeepPartial<Settings>;

export const DEFAULT_SETTINGS: Settings = deepFreeze(v.parse(SettingsSchema, {}));

/** The record after the change; throws the schema's problems when the whole would not be valid. */
export function applySettingsPatch(current: Settings, patch: SettingsPatch): Settings {
  return v.parse(SettingsSchema, deepMerge(current, patch));
}

// The resolvers also take records that never met the schema.

export function resolveLiveViewSettings({ liveView }: SettingsPatch) {
  return {
    enabled: liveView?.enabled === true,
    allowWhileLocked: liveView?.allowWhileLocked === true,
    relayOnly: liveView?.relayOnly === true,
  };
}

export function resolveLiveViewSettingsV2({ liveView }: SettingsPatch) {
  const permission = liveView?.newServicePermission;
  const inputPolicy: LiveViewInputPolicy = (liveView?.inputPolicy ?? 'shared') === 'shared' ? 'shared' : 'strict';
  return {
    inputPolicy,
    newServicePermission: permission === 'view' || permission === 'control' ? permission : 'off',
    lanDirect: (liveView?.lanDirect ?? true) === true,
    compat: liveView?.compat === true,
    permissionsPromptSeen: liveView?.permissionsPromptSeen === true,
  } as const;
}

export function resolveDiagnosticsSettings({ diagnostics }: SettingsPatch) {
  return {
    telemetry: diagnostics?.telemetry !== false,
    telemetryNoticeSeen: diagnostics?.telemetryNoticeSeen === true,
  };
}

export const effectiveUpdateChannel = ({ updates }: SettingsPatch): 'beta' | 'latest' =>
  updates?.beta === true ? 'beta' : 'latest';

/** A fresh record each time. */
export const callsDefaults = (): CallsSettings => v.parse(CallsSettingsSchema, {});

export const resolveCallsSettings = ({ calls }: Pick<Settings, 'calls'>): CallsSettings => calls ?? callsDefaults();

export function resolveAutoSleep({ services }: SettingsPatch) {
  const minutes = services?.onDemandSleepMinutes;
  const isInBounds =
    Number.isInteger(minutes) && minutes! >= AUTO_SLEEP_MINUTES.min && minutes! <= AUTO_SLEEP_MINUTES.max;
  return {
    onDemand: services?.autoSleepOnDemand === true,
    minutes: isInBounds ? minutes! : AUTO_SLEEP_MINUTES.default,
  };
}

// The core is the only one that checks patches, and there the system is known.
const systemName = (globalThis as { process?: { platform?: string } }).process?.platform;
export const PLATFORM: PrivacyShortcutPlatform =
  systemName === 'win32' || systemName === 'darwin' ? systemName : 'linux';

function shortcutProblem(shortcut: string): string | null {
  const verdict = validatePrivacyShortcut(shortcut, PLATFORM);
  if (verdict.ok) return null;
  return verdict.reserved === null
    ? `pintasan tidak sah (${verdict.problem})`
    : `pintasan dicadangkan sistem: ${verdict.reserved}`;
}

// What the user interface may change by itself. The fields left out belong to operations that also ask for a
// PIN, tell the account or ask the system first.
const { webControl: _, ...patchableEntries } = SettingsSchema.entries;

export const SettingsPatchSchema = v.pipe(
  patchSchemaOf(
    v.object({
      ...patchableEntries,
      lock: v.omit(LockSettingsSchema, ['services', 'biometric']),
      liveView: v.omit(LiveViewSettingsSchema, ['enabled', 'allowWhileLocked', 'inputPolicy', 'newServicePermission']),
      diagnostics: v.omit(DiagnosticsSettingsSchema, ['telemetry']),
    }),
  ),
  crossRule(({ privacyScreen }, report) => {
    const problem = privacyScreen?.shortcut === undefined ? null : shortcutProblem(privacyScreen.shortcut);
    if (problem !== null) report(['privacyScreen', 'shortcut'], problem);
  }),
);
