// How a partial record changes a whole one.
import { isRecord } from './identifiers';

/** Records merge field by field; any other value of the patch replaces, and an absent one keeps. */
export function deepMerge(base: unknown, patch: unknown): unknown {
  if (!isRecord(base) || !isRecord(patch)) return patch === undefined ? base : patch;
  // A map, since a field may be named like something every object has ("__proto__").
  const merged = new Map(Object.entries(base));
  for (const [field, value] of Object.entries(patch)) {
    if (value !== undefined) merged.set(field, deepMerge(merged.get(field), value));
  }
  return Object.fromEntries(merged);
}
