// The languages that somebody wants sites to answer in, as the "Accept-Language" header names them.
const MAX_ACCEPT_LANGUAGE_CHARS = 128;
const MAX_ACCEPT_LANGUAGE_ITEMS = 10;
const LANGUAGE = /^(\*|[a-z]{1,8}(?:-[a-z\d]{1,8})*)\s*(?:;\s*q\s*=\s*(0(?:\.\d{0,3})?|1(?:\.0{0,3})?))?$/i;

/** The header's value, or null for a text that is none. Languages without any weight come in their order of preference. */
export function normalizeAcceptLanguage(text: string): string | null {
  const list = text.trim();
  const parts = list.split(',');
  if (list.length > MAX_ACCEPT_LANGUAGE_CHARS || parts.length > MAX_ACCEPT_LANGUAGE_ITEMS) return null;

  const languages: Array<{ tag: string; weight: number | null }> = [];
  for (const part of parts) {
    const [, tag, weight] = LANGUAGE.exec(part.trim()) ?? [];
    if (tag === undefined) return null;
    languages.push({ tag, weight: weight === undefined ? null : Number(weight) });
  }
  const isWeighted = languages.some(({ weight }) => weight !== null);
  return languages
    .map(({ tag, weight }, place) => {
      const factor = isWeighted ? (weight ?? 1) : (10 - place) / 10;
      return factor === 1 ? tag : `${tag};q=${factor}`;
    })
    .join();
}

/** The languages alone, the favourite first and without those that are refused; null for a text that is no list. */
export function listAcceptedLanguages(text: string): string[] | null {
  const parts = normalizeAcceptLanguage(text)?.split(',');
  if (!parts) return null;
  return parts
    .map((part) => part.split(';q='))
    .map(([tag = '', weight = '1']) => ({ tag, weight: Number(weight) }))
    .filter(({ weight }) => weight > 0)
    .sort((one, other) => other.weight - one.weight)
    .map(({ tag }) => tag);
}
