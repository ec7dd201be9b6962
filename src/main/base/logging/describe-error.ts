// What may be logged of a failure around a request: its addresses may hold private words.
const ADDRESS = /[a-z][a-z0-9+.-]*:\/\/\S+/gi;

export function describeError(error: unknown, maxChars = 200): string {
  const text =
    error instanceof Error ? `${error.name}: ${error.message}` : typeof error === 'string' ? error : 'galat non-Error';
  return text.replace(ADDRESS, '<url>').slice(0, maxChars);
}
