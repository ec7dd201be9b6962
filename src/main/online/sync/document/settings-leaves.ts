// The settings that travel, as a flat map from dotted path to value. An array is one leaf.
import type { Settings } from '../../../../shared/app/settings';
import { isRecord } from '../../../../shared/base/identifiers';

export type SettingsLeaves = ReadonlyMap<string, unknown>;

export const SYNCED_SETTINGS_KEYS = [
  'language',
  'theme',
  'appearance',
  'notifications',
  'doNotDisturb',
  'privacy',
  'hibernation',
  'spellcheck',
  'sidebar',
  'downloads',
] as const satisfies readonly (keyof Settings)[];
/**
 * The one setting outside the groups above that travels; the rest of `network` stays here.
 */
export const DEFAULT_PROFILE_PATH = 'network.defaultProfileId';
export const MAX_SETTINGS_DEPTH = 4;
export const FORBIDDEN_KEYS: ReadonlySet<string> = new Set(['__proto__', 'prototype', 'constructor']);

const isUsable = (segment: string) => segment !== '' && !FORBIDDEN_KEYS.has(segment);

/**
 * Goes down while `level` is below 4, so a path has at most five segments: in
 * `{a:{b:{c:{d:{e:{f:1}}}}}}` the leaf is `a.b.c.d.e` with the value `{f:1}`. An empty object
 * above that depth leaves nothing.
 */
function flattenInto(leaves: Map<string, unknown>, members: Readonly<Record<string, unknown>>, prefix = '', level = 0) {
  for (const [name, value] of Object.entries(members)) {
    if (FORBIDDEN_KEYS.has(name)) continue;
    if (isRecord(value) && level < MAX_SETTINGS_DEPTH) flattenInto(leaves, value, `${prefix}${name}.`, level + 1);
    else leaves.set(prefix + name, value);
  }
  return leaves;
}

/** Every leaf, also those that only a later version syncs. */
export const flattenSettingsData = (data: Readonly<Record<string, unknown>>) => flattenInto(new Map(), data);

export const settingsLeaves = (settings: Settings): SettingsLeaves =>
  flattenSettingsData(Object.fromEntries(SYNCED_SETTINGS_KEYS.map((key) => [key, settings[key]]))).set(
    DEFAULT_PROFILE_PATH,
    settings.network.defaultProfileId,
  );

/**
 * Later leaves build on earlier ones: `a` = `{x:1}` followed by `a.b` = 2 gives `{a:{x:1,b:2}}`,
 * and the value first passed for `a` is not changed.
 */
export function unflattenLeaves(leaves: Iterable<readonly [path: string, value: unknown]>): Record<string, unknown> {
  const root: Record<string, unknown> = {};
  for (const [path, value] of leaves) {
    const segments = path.split('.');
    // Drops the leaf before any parent is made, so no empty objects stay behind and no segment can
    // reach a prototype through "__proto__".
    if (!segments.every(isUsable)) continue;
    let parent = root;
    for (const segment of segments.slice(0, -1)) {
      const known = parent[segment];
      // A parent that is no object, such as a number from an earlier leaf, is replaced by an empty
      // one.
      const child = isRecord(known) ? { ...known } : {}; // a copy: it may be another leaf's value
      parent[segment] = child;
      parent = child;
    }
    parent[segments.at(-1)!] = value;
  }
  return root;
}

export function isSyncedSettingsPath(path: string): boolean {
  if (path === DEFAULT_PROFILE_PATH) return true;
  const segments = path.split('.');
  const isOfSyncedGroup = SYNCED_SETTINGS_KEYS.some((key) => key === segments[0]);
  // One more segment than the depth, to match what `flattenInto` can produce. A group's bare name,
  // such as "theme", is a path too.
  return isOfSyncedGroup && segments.length <= MAX_SETTINGS_DEPTH + 1 && segments.every(isUsable);
}
