// The one normal form of names that people give to services and workspaces.

// Control characters, line and paragraph separators, and marks that turn the reading direction.
const NOT_IN_NAMES = /[\p{Cc}\p{Zl}\p{Zp}\p{Bidi_Control}]/gu;

export function normalizeName(raw: string): string {
  return raw.replace(NOT_IN_NAMES, ' ').replace(/\s+/g, ' ').trim();
}
