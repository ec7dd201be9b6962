/** What the anonymous diagnostics tell of an error: the name of its class, never its message. */
export function errorClassOf(thrown: unknown): string {
  if (typeof thrown !== 'object' || thrown === null) return 'NonError';
  try {
    const name: unknown = thrown.constructor.name;
    if (typeof name === 'string' && /^[A-Za-z][A-Za-z0-9_]{0,63}$/.test(name)) return name;
  } catch {
    // An object without a class, or one that does not let itself be read.
  }
  return 'Error';
}
