// What a problem report tells of the installation: versions, counts and switches. No names, addresses or ids.
import type { App } from '../../../host/api';
import type { DiagnosticsStatus } from '../../../shared/app/diagnostics-status';
import type { Settings } from '../../../shared/app/settings';
import {
  effectiveUpdateChannel,
  resolveDiagnosticsSettings,
  resolveLiveViewSettings,
} from '../../../shared/app/settings';
import type { SessionSummary } from '../../services/sessions/session-forensics';
import { telemetryOsVersion } from './os-version';

/**
 * `ownerState` and `signIns` go into the report just as they come, so whoever fills them must
 * already have left out whatever identifies a person. Settings, locale and system version are
 * reduced on the way.
 */
export type ReportFacts = {
  app: Pick<
    App,
    'version' | 'hostVersion' | 'browserVersion' | 'platform' | 'arch' | 'isPackaged' | 'osVersion' | 'locale'
  >;
  settings: Settings;
  /**
   * One entry per service, so duplicates matter: they are what gets counted.
   */
  serviceTypes: readonly string[];
  status: DiagnosticsStatus;
  /** Whether the data belongs to who is signed in. */
  ownerState: unknown;
  /** How often sign-ins were lost and kept, by service type. */
  signIns: Readonly<Record<string, SessionSummary>>;
  /**
   * Must be a valid date, because `toISOString` throws a RangeError on an invalid one.
   */
  at: Date;
};

// Only what is named here leaves the settings.
const SHOWN_SETTINGS = {
  notifications: ['enabled', 'sound', 'showPreview'],
  doNotDisturb: ['enabled', 'scheduleEnabled'],
  hibernation: ['enabled', 'afterMinutes'],
  spellcheck: ['enabled'],
  updates: ['auto', 'notifyOs'],
  ai: ['enabled', 'notifyOnCommand', 'forwardIncoming', 'sendPerMinute', 'sendPerHour'],
  appearance: ['accent', 'density', 'reduceMotion'],
  lock: ['enabled', 'app', 'lockOnStart', 'autoLockMinutes', 'allowAiWhileLocked', 'biometric'],
  privacy: ['adblock', 'blockTrackers', 'webrtcProtection'],
  sync: ['auto'],
  services: ['clickWakes'],
  privacyScreen: ['enabled', 'global', 'exitRequiresAuth', 'notifications', 'keepAiRunning'],
  webControl: ['enabled'],
} as const satisfies { [Group in keyof Settings]?: ReadonlyArray<keyof Settings[Group]> };

/**
 * Works from an allowlist: a new setting stays out of the report until it is named in
 * `SHOWN_SETTINGS` or below. `updates` and `lock` come after the spread of `shown` and replace
 * those groups whole, which is why each spreads its listed values again before adding its own. The
 * locked services shrink to their number and the default profile to whether one is set.
 */
export function safeSettingsSummary(settings: Settings) {
  const groups = Object.entries(SHOWN_SETTINGS).map(([group, names]) => {
    // The cast gives up the per-group types. The `satisfies` clause above still checks that each
    // listed name exists in its group.
    const values = settings[group as keyof typeof SHOWN_SETTINGS] as Readonly<Record<string, unknown>>;
    return [group, Object.fromEntries(names.map((name) => [name, values[name]]))] as const;
  });
  const shown = Object.fromEntries(groups);
  const { language, theme, launchAtStartup, startMinimized, closeToTray, hardwareAcceleration } = settings;
  return {
    language,
    theme,
    launchAtStartup,
    startMinimized,
    closeToTray,
    hardwareAcceleration,
    ...shown,
    updates: { ...shown['updates'], beta: effectiveUpdateChannel(settings) === 'beta' },
    lock: { ...shown['lock'], lockedServices: settings.lock.services.length },
    network: { defaultProfile: settings.network.defaultProfileId !== null },
    liveView: resolveLiveViewSettings(settings),
    diagnostics: { telemetry: resolveDiagnosticsSettings(settings).telemetry },
  };
}

/**
 * Reduces the facts to plain values for the report. A locale must look like a language tag:
 * `en-US` passes, while `en_US.UTF-8` fails at the dot and becomes null.
 */
export function buildReportInfo({ app, settings, serviceTypes, status, ownerState, signIns, at }: ReportFacts) {
  const { version, hostVersion, browserVersion, platform, arch, isPackaged, osVersion, locale } = app;
  // Types without repeats, for the keys of `byType`: `['a', 'a', 'b']` gives a count of 3 and `{
  // a: 2, b: 1 }`. The list also limits `selectorVersions` to types that are in use.
  const types = [...new Set(serviceTypes)];
  // The default covers absent selectors, as `Object.entries` would throw on undefined.
  const { enabled, queued, lastUploadAt, selectors = {} } = status;
  return {
    format: 'hv-diagnostics-info/1',
    generatedAt: at.toISOString(),
    app: { version, hostVersion, chrome: browserVersion, platform, arch, packaged: isPackaged },
    os: {
      platform,
      arch,
      version: telemetryOsVersion(osVersion) ?? null,
      locale: /^[a-z]{2,3}(?:[-_][a-z0-9]{2,8})*$/i.test(locale) ? locale : null,
    },
    settings: safeSettingsSummary(settings),
    services: {
      count: serviceTypes.length,
      byType: Object.fromEntries(types.map((type) => [type, serviceTypes.filter((one) => one === type).length])),
    },
    selectorVersions: Object.fromEntries(Object.entries(selectors).filter(([type]) => types.includes(type))),
    telemetry: { enabled, queued, lastUploadAt },
    localOwner: ownerState,
    sessionForensics: signIns,
  };
}
