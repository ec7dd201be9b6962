// Copies a value so that it can be stored and sent as JSON, and any database takes its texts.

const cleanText = (text: string) => text.replace(/\p{Surrogate}/gu, '\uFFFD').replaceAll('\0', '');

/** Throws for a value that is too deep or contains itself. */
export function toJsonSafe(value: unknown, maxDepth = 64): unknown {
  const inside = new Set<object>();

  /** Undefined for what JSON leaves out. */
  function copy(part: unknown, depth: number): unknown {
    if (depth > maxDepth) throw new Error('struktur hasil terlalu dalam');
    if (typeof part === 'string') return cleanText(part);
    if (typeof part === 'number') return Number.isFinite(part) ? part : null;
    if (typeof part === 'bigint') return String(part);
    if (typeof part === 'boolean' || part === null) return part;
    if (typeof part !== 'object') return undefined;

    if (inside.has(part)) throw new Error('struktur hasil melingkar');
    inside.add(part);
    const copied = copyObject(part, depth + 1);
    inside.delete(part);
    return copied;
  }

  function copyObject(object: object, depth: number): unknown {
    if ('toJSON' in object && typeof object.toJSON === 'function') return copy(object.toJSON(), depth);
    if (Array.isArray(object)) return Array.from(object, (element) => copy(element, depth) ?? null);
    const members = Object.entries(object).map(([key, member]) => [cleanText(key), copy(member, depth)] as const);
    return Object.fromEntries(members.filter(([, member]) => member !== undefined));
  }

  return copy(value, 0) ?? null;
}
