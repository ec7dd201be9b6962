/** What may be logged of a failure whose message could hold private text. */
export const errName = (thrown: unknown): string =>
  thrown instanceof Error ? thrown.name.slice(0, 64) : thrown === null ? 'null' : typeof thrown;
