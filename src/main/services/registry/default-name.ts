// Names a service that the user did not name, with a number when the name is taken.
import { normalizeName } from '../../../shared/base/names';
import { MAX_NAME_CHARS } from '../../../shared/services/service';

const ROOM_FOR_NUMBER = 5;

export function defaultName(wanted: string, existingNames: readonly string[]): string {
  const taken = new Set(existingNames.map((name) => name.toLocaleLowerCase()));
  const isFree = (name: string) => !taken.has(name.toLocaleLowerCase());
  const base = [...(normalizeName(wanted) || 'Layanan')]
    .slice(0, MAX_NAME_CHARS - ROOM_FOR_NUMBER)
    .join('')
    .trim();
  if (isFree(base)) return base;
  let number = 2;
  while (!isFree(`${base} ${number}`)) number++;
  return `${base} ${number}`;
}
