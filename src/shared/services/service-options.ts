// What the optional choices of a service mean when nobody has made them.
//
// A record keeps "not chosen" apart from "chosen, and equal to the default". Whoever wants to know what
// holds asks here instead of reading the field. A stored value outside the allowed ones counts as not chosen.
import type { Settings } from '../app/settings';
import type { ServiceDefinition } from './catalog';
import type { AiPermissions, ServiceAppearance, ServiceGuard, ServiceInstance, ServiceLiveView } from './service';

export const SERVICE_SLEEP_POLICIES = ['default', 'never', 'auto'] as const;
export type ServiceSleepPolicy = (typeof SERVICE_SLEEP_POLICIES)[number];
export const OPEN_LINKS_MODES = ['inside', 'browser'] as const;
export type OpenLinksMode = (typeof OPEN_LINKS_MODES)[number];
export const PAGE_VISIBILITY_MODES = ['browser', 'always'] as const;
export type PageVisibilityMode = (typeof PAGE_VISIBILITY_MODES)[number];

export const DEFAULT_SERVICE_APPEARANCE: ServiceAppearance = Object.freeze({
  forceDark: false,
  customCss: '',
  customJs: '',
  userAgent: null,
  acceptLanguage: null,
});

type Absent = null | undefined;
/** Part of a service record; any field may be missing, as in records of older versions. */
type Holding<Field extends keyof ServiceInstance> = { readonly [F in Field]?: ServiceInstance[F] | null };
type Entry<Field extends keyof ServiceDefinition> = Pick<ServiceDefinition, Field>;

/** Null: the computer's own network. */
export const effectiveNetworkProfileId = (
  service: Holding<'networkProfileId'> | Absent,
  { network }: Pick<Settings, 'network'>,
): string | null => service?.networkProfileId ?? network.defaultProfileId ?? null;

export const resolveLifecycle = (entry: Entry<'lifecycle'> | Absent) =>
  entry?.lifecycle === 'ondemand' ? 'ondemand' : 'chat';

export function resolveSleepPolicy(service: Holding<'sleep'> | Absent): ServiceSleepPolicy {
  const chosen = service?.sleep;
  return chosen === 'never' || chosen === 'auto' ? chosen : 'default';
}

export function resolveOpenLinks(
  entry: Entry<'defaultOpenLinks'> | Absent,
  service: Holding<'openLinks'> | Absent,
): OpenLinksMode {
  const chosen = service?.openLinks;
  if (chosen === 'inside' || chosen === 'browser') return chosen;
  return entry?.defaultOpenLinks === 'inside' ? 'inside' : 'browser';
}

export function resolvePageVisibilityMode(
  entry: Entry<'defaultPageVisibility'> | Absent,
  service: Holding<'pageVisibility'> | Absent,
): PageVisibilityMode {
  const chosen = service?.pageVisibility;
  if (chosen === 'browser' || chosen === 'always') return chosen;
  return entry?.defaultPageVisibility === 'browser' ? 'browser' : 'always';
}

export const resolveKeepSignedIn = (service: Holding<'keepSignedIn'> | Absent) => service?.keepSignedIn !== false;

export const resolveWebPermissions = ({ web }: Holding<'web'>): AiPermissions => ({
  read: web?.read === true,
  send: web?.send === true,
});

export const resolveLiveViewPermission = ({ liveView }: Holding<'liveView'>): ServiceLiveView =>
  liveView === 'view' || liveView === 'control' ? liveView : 'off';

export const resolveServiceGuard = ({ guard }: Holding<'guard'>): ServiceGuard => ({
  approve: guard?.approve === true,
  newContacts: guard?.newContacts === true,
});

/** `base` with every field that `changes` holds a value for; null is a value. */
function overlay<T extends object>(base: T, changes: { readonly [F in keyof T]?: T[F] | undefined }): T {
  const held = Object.entries(changes).filter(([, value]) => value !== undefined);
  return { ...base, ...Object.fromEntries(held) };
}

type ExtraField =
  'workspaceId' | 'networkProfileId' | 'adblock' | 'badgeStyle' | 'notificationPreview' | 'snoozeUntil' | 'iconDataUrl';
export type ServiceExtras = Pick<ServiceInstance, ExtraField | 'appearance'>;

/** The fields that a record read from its file always has, for records that came another way. */
export function resolveServiceExtras(
  service: Holding<ExtraField> & { readonly appearance?: Partial<ServiceAppearance> | null },
): ServiceExtras {
  return {
    workspaceId: service.workspaceId ?? null,
    networkProfileId: service.networkProfileId ?? null,
    adblock: service.adblock ?? 'default',
    appearance: overlay(DEFAULT_SERVICE_APPEARANCE, service.appearance ?? {}),
    badgeStyle: service.badgeStyle ?? 'count',
    notificationPreview: service.notificationPreview ?? 'default',
    snoozeUntil: service.snoozeUntil ?? null,
    iconDataUrl: service.iconDataUrl ?? null,
  };
}

export type ServiceChanges = {
  readonly [F in Exclude<keyof ServiceInstance, 'appearance'>]?: ServiceInstance[F] | undefined;
} & {
  readonly appearance?: { readonly [F in keyof ServiceAppearance]?: ServiceAppearance[F] | undefined } | undefined;
};

/** A changed copy. A partial appearance changes only the fields that it names. */
export function applyServicePatch(service: ServiceInstance, { appearance, ...changes }: ServiceChanges) {
  const changed: ServiceInstance = overlay(service, changes);
  if (!appearance) return changed;
  return { ...changed, appearance: overlay(resolveServiceExtras(service).appearance, appearance) };
}

/**
 * Once somebody has used the web dashboard, it may read services that are added later, even while it is
 * switched off. Writing is never given by itself.
 */
export const webPatchForNewService = (settings: { readonly webControl: { readonly initialized: boolean } }) =>
  settings.webControl.initialized ? { web: { read: true, send: false } } : null;
