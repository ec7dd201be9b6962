// The user's record of one configured service, and the shapes in which changes to it arrive.
import * as v from 'valibot';
import { DateTimeSchema } from '../base/date-time';
import { codePointLength, INSTANCE_ID_PATTERN } from '../base/identifiers';
import { normalizeName } from '../base/names';
import { PROFILE_ID_PATTERN } from '../privacy/network-profile';
import { OPEN_LINKS_MODES, PAGE_VISIBILITY_MODES, SERVICE_SLEEP_POLICIES } from './service-options';
import { MAX_REGEX_CHARS, regexProblem } from './unread-pattern';
import { WorkspaceIdSchema } from './workspace';

export const MAX_SERVICES = 100;
export const MAX_URL_LENGTH = 2_048;
export const MAX_NAME_CHARS = 128; // code points, after normalisation
export const MAX_CUSTOM_CODE_CHARS = 65_536;
export const MAX_ICON_BYTES = 65_536; // of the decoded image
/** A longer one stays on its computer. */
export const MAX_SYNCED_ICON_CHARS = 16_384;
export const MIN_ZOOM = 0.5;
export const MAX_ZOOM = 2;

export const ADBLOCK_MODES = ['default', 'on', 'off'] as const;
export const BADGE_STYLES = ['count', 'dot'] as const;
export const NOTIFICATION_PREVIEWS = ['default', 'show', 'hide'] as const;
export const LIVE_VIEW_PERMISSIONS = ['off', 'view', 'control'] as const;

export const InstanceIdSchema = v.pipe(v.string(), v.regex(INSTANCE_ID_PATTERN, 'id layanan tidak valid'));
export const ServiceTypeSchema = v.pipe(v.string(), v.regex(/^[a-z0-9][a-z0-9._-]{0,63}$/, 'tipe layanan tidak valid'));
export const NetworkProfileIdSchema = v.pipe(v.string(), v.regex(PROFILE_ID_PATTERN, 'id profil jaringan tidak valid'));

export const NameSchema = v.pipe(
  v.string(),
  v.maxLength(4 * MAX_NAME_CHARS),
  v.transform(normalizeName),
  v.check((name) => name !== '' && codePointLength(name) <= MAX_NAME_CHARS, 'nama harus 1–128 karakter'),
);

const ICON_DATA_URL = /^data:image\/(?:png|svg\+xml|webp|x-icon|vnd\.microsoft\.icon);base64,[A-Za-z0-9+/=]+$/;
export const IconDataUrlSchema = v.pipe(
  v.string(),
  v.check((url) => url.length <= 90_000 && ICON_DATA_URL.test(url), 'ikon tidak valid'),
);

const IconDigestSchema = v.pipe(v.string(), v.maxLength(64));

/** A user's pattern that reads the unread count from a page title. */
export const UnreadRegexSchema = v.pipe(
  v.string(),
  v.minLength(1),
  v.check(
    (pattern) => regexProblem(pattern) === null,
    (issue) => regexProblem(issue.input) ?? '',
  ),
);

const permission = v.optional(v.boolean(), false);
export const AiPermissionsSchema = v.pipe(v.object({ read: permission, send: permission }), v.readonly());
export const ServiceGuardSchema = v.pipe(v.object({ approve: permission, newContacts: permission }), v.readonly());
export const ServiceLiveViewSchema = v.picklist(LIVE_VIEW_PERMISSIONS);

const customCode = v.pipe(v.string(), v.maxLength(MAX_CUSTOM_CODE_CHARS));
const headerText = (maxChars: number) => v.nullable(v.pipe(v.string(), v.minLength(1), v.maxLength(maxChars)));
const appearanceEntries = {
  forceDark: v.boolean(),
  customCss: customCode,
  customJs: customCode,
  userAgent: headerText(512),
  acceptLanguage: headerText(128),
};
export const ServiceAppearanceSchema = v.pipe(
  v.object({
    forceDark: v.optional(appearanceEntries.forceDark, false),
    customCss: v.optional(appearanceEntries.customCss, ''),
    customJs: v.optional(appearanceEntries.customJs, ''),
    userAgent: v.optional(appearanceEntries.userAgent, null),
    acceptLanguage: v.optional(appearanceEntries.acceptLanguage, null),
  }),
  v.readonly(),
);

const zoom = v.pipe(v.number(), v.minValue(MIN_ZOOM), v.maxValue(MAX_ZOOM));
const writtenTime = v.pipe(v.string(), v.minLength(1), v.maxLength(64));

/**
 * The fields marked "local" belong to this computer: sync and backup never take them over.
 *
 * The last eight have no default on purpose. An absent field and one that holds the default are two
 * stored states, so an explicit choice stays stored; read them through the resolvers of service-options.ts.
 */
export const ServiceInstanceSchema = v.pipe(
  v.object({
    /** Also names the storage partition. */
    id: InstanceIdSchema,
    /** The id of the catalog entry. */
    type: ServiceTypeSchema,
    name: NameSchema,
    url: v.pipe(v.string(), v.maxLength(MAX_URL_LENGTH)),
    enabled: v.optional(v.boolean(), true),
    muted: v.optional(v.boolean(), false),
    showBadge: v.optional(v.boolean(), true),
    zoom: v.optional(zoom, 1),
    /** Local. What the assistant may do here. */
    ai: v.optional(AiPermissionsSchema, {}),
    /** Custom services only: replaces the catalog's title pattern. */
    customUnreadRegex: v.optional(v.nullable(v.pipe(v.string(), v.maxLength(MAX_REGEX_CHARS))), null),
    /** Local. */
    createdAt: writtenTime,
    workspaceId: v.optional(v.nullable(WorkspaceIdSchema), null),
    /** Null follows the default profile of the settings. */
    networkProfileId: v.optional(v.nullable(NetworkProfileIdSchema), null),
    adblock: v.optional(v.picklist(ADBLOCK_MODES), 'default'),
    appearance: v.optional(ServiceAppearanceSchema, {}),
    badgeStyle: v.optional(v.picklist(BADGE_STYLES), 'count'),
    notificationPreview: v.optional(v.picklist(NOTIFICATION_PREVIEWS), 'default'),
    /** Local. Notifications are held back until then. */
    snoozeUntil: v.optional(v.nullable(v.pipe(v.string(), v.maxLength(64))), null),
    iconDataUrl: v.optional(v.nullable(IconDataUrlSchema), null),
    /** Local. What the web dashboard may do here. */
    web: v.optional(AiPermissionsSchema),
    /** Local. */
    liveView: v.optional(ServiceLiveViewSchema),
    /** Local. */
    guard: v.optional(ServiceGuardSchema),
    /** Local. */
    sleep: v.optional(v.picklist(SERVICE_SLEEP_POLICIES)),
    openLinks: v.optional(v.picklist(OPEN_LINKS_MODES)),
    /** Local. */
    keepSignedIn: v.optional(v.boolean()),
    /** Local. */
    pageVisibility: v.optional(v.picklist(PAGE_VISIBILITY_MODES)),
    /** Local. The digest of an icon that the page has drawn itself, for want of a file. */
    drawnIcon: v.optional(IconDigestSchema),
  }),
  v.readonly(),
);
export type ServiceInstance = v.InferOutput<typeof ServiceInstanceSchema>;
export type ServiceAppearance = v.InferOutput<typeof ServiceAppearanceSchema>;
export type AiPermissions = v.InferOutput<typeof AiPermissionsSchema>;
export type ServiceGuard = v.InferOutput<typeof ServiceGuardSchema>;
export type ServiceLiveView = v.InferOutput<typeof ServiceLiveViewSchema>;

const urlInput = v.pipe(v.string(), v.maxLength(2 * MAX_URL_LENGTH));

export const AddServiceInputSchema = v.strictObject({
  type: ServiceTypeSchema,
  name: v.optional(v.pipe(v.string(), v.maxLength(4 * MAX_NAME_CHARS))),
  url: v.optional(urlInput),
  networkProfileId: v.optional(v.nullable(NetworkProfileIdSchema)),
});
export type AddServiceInput = v.InferOutput<typeof AddServiceInputSchema>;

const permissionsPatch = v.strictObject({ read: v.optional(v.boolean()), send: v.optional(v.boolean()) });

/** What the user may change. `liveView` and `guard` have a patch of their own. */
export const ServicePatchSchema = v.partial(
  v.strictObject({
    name: NameSchema,
    url: urlInput,
    enabled: v.boolean(),
    muted: v.boolean(),
    showBadge: v.boolean(),
    zoom,
    ai: permissionsPatch,
    web: permissionsPatch,
    customUnreadRegex: v.nullable(UnreadRegexSchema),
    workspaceId: v.nullable(WorkspaceIdSchema),
    networkProfileId: v.nullable(NetworkProfileIdSchema),
    adblock: v.picklist(ADBLOCK_MODES),
    badgeStyle: v.picklist(BADGE_STYLES),
    notificationPreview: v.picklist(NOTIFICATION_PREVIEWS),
    appearance: v.partial(v.strictObject(appearanceEntries)),
    snoozeUntil: v.nullable(DateTimeSchema),
    iconDataUrl: v.nullable(IconDataUrlSchema),
    sleep: v.picklist(SERVICE_SLEEP_POLICIES),
    openLinks: v.picklist(OPEN_LINKS_MODES),
    keepSignedIn: v.boolean(),
    pageVisibility: v.picklist(PAGE_VISIBILITY_MODES),
    drawnIcon: IconDigestSchema,
  }),
);
export type ServicePatch = v.InferOutput<typeof ServicePatchSchema>;

/** Permissions that only this computer's own screens may give. */
export const ServiceLocalFieldsPatchSchema = v.pipe(
  v.strictObject({
    liveView: v.optional(ServiceLiveViewSchema),
    guard: v.optional(v.strictObject({ approve: v.optional(v.boolean()), newContacts: v.optional(v.boolean()) })),
  }),
  v.check(
    ({ liveView, guard }) => liveView !== undefined || Object.keys(guard ?? {}).length > 0,
    'patch field lokal kosong',
  ),
);
export type ServiceLocalFieldsPatch = v.InferOutput<typeof ServiceLocalFieldsPatchSchema>;

/** Names that a custom service has before it is named after its site. */
export const DEFAULT_CUSTOM_NAMES = ['Layanan kustom', 'Custom service'] as const;
