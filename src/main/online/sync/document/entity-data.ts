// What a document carries of a service, a workspace and a network profile.
import type { EntityKind } from '../../../../shared/online/sync-status';
import type { NetworkProfile } from '../../../../shared/privacy/network-profile';
import type { ServiceInstance } from '../../../../shared/services/service';
import { resolveServiceExtras } from '../../../../shared/services/service-options';
import type { Workspace } from '../../../../shared/services/workspace';
import { FORBIDDEN_KEYS } from './settings-leaves';
import type { EntityData } from './sync-doc';

/**
 * The id is not listed, since records lie under sync keys. A field added here also needs a rule in
 * `ServiceFieldSchemas`, because `sanitize` passes only names that have one.
 */
export const SERVICE_FIELDS = [
  'type',
  'name',
  'url',
  'enabled',
  'muted',
  'showBadge',
  'zoom',
  'customUnreadRegex',
  'workspaceId',
  'networkProfileId',
  'adblock',
  'appearance',
  'badgeStyle',
  'notificationPreview',
  'iconDataUrl',
  'openLinks',
] as const;
export const WORKSPACE_FIELDS = ['name', 'icon', 'color', 'muted'] as const;
/**
 * Without `secrets`, so `profileData` does not put them into a record.
 */
export const PROFILE_FIELDS = [
  'name',
  'type',
  'host',
  'port',
  'username',
  'bypass',
  'timezone',
  'acceptLanguage',
] as const;

/**
 * Here `secrets` does count as known. Otherwise `unknownFields` would take it for something from a
 * later version and carry it over.
 */
export const KIND_FIELDS: Readonly<Record<EntityKind, readonly string[]>> = {
  services: SERVICE_FIELDS,
  workspaces: WORKSPACE_FIELDS,
  networkProfiles: [...PROFILE_FIELDS, 'secrets'],
};

/** Those of the fields that the record holds. */
export const pickFields = (record: EntityData, fields: readonly string[]): Record<string, unknown> =>
  Object.fromEntries(fields.flatMap((field) => (record[field] === undefined ? [] : [[field, record[field]]])));

/**
 * The resolved extras are spread last and so win over the service's own values. `pickFields` then
 * leaves out what is still undefined, but keeps null, which is a value of its own.
 */
export const serviceData = (service: ServiceInstance) =>
  pickFields({ ...service, ...resolveServiceExtras(service) }, SERVICE_FIELDS);

export const workspaceData = (workspace: Workspace) => pickFields(workspace, WORKSPACE_FIELDS);

/**
 * The copied `bypass` keeps the record from sharing its array with the profile.
 */
export const profileData = (profile: NetworkProfile) =>
  pickFields({ ...profile, bypass: [...profile.bypass] }, PROFILE_FIELDS);

/** What a later version has written; it is carried over when this one rewrites the record. */
export const unknownFields = (kind: EntityKind, data: EntityData | null): EntityData =>
  Object.fromEntries(
    Object.entries(data ?? {}).filter(([name]) => !KIND_FIELDS[kind].includes(name) && !FORBIDDEN_KEYS.has(name)),
  );
