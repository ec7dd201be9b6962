// Takes over from the former value whatever the new one only repeats, so that what shows it need not be drawn again.

/**
 * For values that JSON can hold. Answers `before` itself if nothing has changed, else `next` with the parts of `before`
 * that still hold; so nobody else may have `next` yet.
 */
export function keepUnchanged<Value>(before: unknown, next: Value): Value {
  if (!isObject(before) || !isObject(next) || Array.isArray(before) !== Array.isArray(next)) return next;
  const parts: Record<string, unknown> = next;
  const keys = Object.keys(parts);
  let isSame = keys.length === Object.keys(before).length;
  for (const key of keys) {
    parts[key] = keepUnchanged(before[key], parts[key]);
    isSame &&= before[key] === parts[key];
  }
  return isSame ? (before as Value) : next;
}

const isObject = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null;
