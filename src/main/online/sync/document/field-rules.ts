// What the fields of a document must be like before they enter the local stores.
import * as v from 'valibot';
import { isRecord } from '../../../../shared/base/identifiers';
import { NetworkProfileInputSchema } from '../../../../shared/bridge/requests/privacy';
import type { ProfileInput } from '../../../../shared/privacy/network-profile';
import { ServiceAppearanceSchema, ServicePatchSchema, ServiceTypeSchema } from '../../../../shared/services/service';
import { WorkspaceColorSchema } from '../../../../shared/services/workspace';
import { ApplyError } from './apply-error';
import { PROFILE_FIELDS, pickFields } from './entity-data';
import type { EntityData } from './sync-doc';

/**
 * Most rules are those of a local service patch, so a change to `ServicePatchSchema` also changes
 * what is accepted from a document.
 */
export const ServiceFieldSchemas = {
  ...v.pick(ServicePatchSchema, [
    'name',
    'enabled',
    'muted',
    'showBadge',
    'zoom',
    'customUnreadRegex',
    'workspaceId',
    'networkProfileId',
    'adblock',
    'badgeStyle',
    'notificationPreview',
    'iconDataUrl',
    'openLinks',
  ]).entries,
  type: ServiceTypeSchema,
  url: v.pipe(v.string(), v.minLength(1), v.maxLength(4_096)),
  appearance: ServiceAppearanceSchema,
};

/**
 * The name is trimmed before its length is checked, so one of spaces alone fails. Its limit counts
 * code points, where an emoji of two UTF-16 units is one; the icon's limit counts the units.
 */
export const WorkspaceFieldSchemas = {
  name: v.pipe(v.string(), v.trim(), v.minLength(1), v.maxCodePoints(64)),
  icon: v.pipe(v.string(), v.minLength(1), v.maxLength(64)),
  color: WorkspaceColorSchema,
  muted: v.boolean(),
};

type Fields<Schemas extends Record<string, v.GenericSchema>> = {
  -readonly [Name in keyof Schemas]?: v.InferOutput<Schemas[Name]>;
};
export type ServiceFields = Fields<typeof ServiceFieldSchemas>;
export type WorkspaceFields = Fields<typeof WorkspaceFieldSchemas>;

/** A field that breaks its rule is dropped alone. */
export function sanitize<Schemas extends Record<string, v.GenericSchema>>(data: EntityData, schemas: Schemas) {
  // Goes through the schemas and not the data, so a name without a rule never gets in. `{ name:
  // 'A', muted: 'yes' }` comes out as `{ name: 'A' }`. Null is checked like any other value; only
  // undefined counts as absent.
  const passed = Object.entries(schemas).flatMap(([name, schema]) => {
    const checked = data[name] === undefined ? null : v.safeParse(schema, data[name]);
    return checked?.success ? [[name, checked.output]] : [];
  });
  return Object.fromEntries(passed) as Fields<Schemas>;
}

/**
 * `type` is always taken out, and the name goes in only when asked for.
 */
export function servicePatchOf({ type: _, name, ...others }: ServiceFields, includeName: boolean) {
  return includeName && name !== undefined ? { name, ...others } : others;
}

/** A secret that is not passed stays as it is stored; null clears it. */
export function profileInput(data: EntityData, withSecrets: boolean): ProfileInput {
  const input = pickFields(data, PROFILE_FIELDS);
  if (withSecrets && isRecord(data.secrets)) {
    for (const name of ['password', 'wireguardConfig']) {
      const secret = data.secrets[name];
      // A secret of another type is treated as not passed.
      if (secret === null || typeof secret === 'string') input[name] = secret;
    }
  }
  // Unlike in `sanitize`, one bad field refuses the whole profile, and the error carries only a
  // code, none of the values.
  const checked = v.safeParse(NetworkProfileInputSchema, input);
  if (!checked.success) throw new ApplyError('invalid_profile');
  return checked.output;
}
