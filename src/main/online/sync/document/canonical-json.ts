// The one text of a value, whatever the order in which it was built: it is what gets hashed and encrypted.
import { createHash } from 'node:crypto';
import type { SyncDoc } from './sync-doc';

const MAX_ARRAY_INDEX = 2 ** 32 - 2;
const isIndex = (name: string) => /^(?:0|[1-9]\d{0,9})$/.test(name) && Number(name) <= MAX_ARRAY_INDEX;

function sortedNames(members: Record<string, unknown>): string[] {
  const names = Object.keys(members).filter((name) => members[name] !== undefined);
  // The language lists index-like names first, and in numeric order already.
  const indexCount = names.findIndex((name) => !isIndex(name));
  return indexCount < 0 ? names : [...names.slice(0, indexCount), ...names.slice(indexCount).sort()];
}

/** An array or object whose members are being written. */
type Open = { values: readonly unknown[]; names: readonly string[] | null; written: number };

export function canonicalJson(root: unknown): string {
  const stack: Open[] = [];
  let text = '';

  function begin(value: unknown) {
    if (typeof value !== 'object' || value === null) {
      text += JSON.stringify(value) ?? 'null';
    } else if (Array.isArray(value)) {
      text += '[';
      stack.push({ values: value, names: null, written: 0 });
    } else {
      const members = value as Record<string, unknown>;
      const names = sortedNames(members);
      text += '{';
      stack.push({ values: names.map((name) => members[name]), names, written: 0 });
    }
  }

  begin(root);
  for (let open = stack.at(-1); open; open = stack.at(-1)) {
    const { values, names, written } = open;
    if (written === values.length) {
      text += names ? '}' : ']';
      stack.pop();
      continue;
    }
    if (written > 0) text += ',';
    if (names) text += `${JSON.stringify(names[written])}:`;
    begin(values[open.written++]);
  }
  return text;
}

export const hashOf = (value: unknown) => createHash('sha256').update(canonicalJson(value)).digest('hex').slice(0, 32);

/** Equal for documents that differ at most in `maxTime`. */
export const docContentKey = (doc: SyncDoc) => canonicalJson({ ...doc, maxTime: undefined });
