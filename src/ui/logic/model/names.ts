// Names that the page gives to things.
import type { PublicCatalogEntry } from '../../../shared/services/catalog';
import type { Dictionary } from '../../texts/id/dictionary';
import type { Translator } from '../../texts/translator';

/** Of a kind of service. */
export function serviceTypeName(
  { t }: Translator<Dictionary>,
  entry: Pick<PublicCatalogEntry, 'id' | 'name'> | undefined,
  fallback: string,
): string {
  if (!entry) return fallback;
  return entry.id === 'custom' ? t('addService.customName') : entry.name;
}

/** Adds a number to a name that is taken already. */
export function uniqueName(name: string, existing: readonly string[]): string {
  const taken = new Set(existing.map((other) => other.trim().toLowerCase()));
  const isFree = (candidate: string) => !taken.has(candidate.toLowerCase());
  if (isFree(name)) return name;
  for (let number = 2; number < 1_000; number++) {
    if (isFree(`${name} ${number}`)) return `${name} ${number}`;
  }
  return name;
}
