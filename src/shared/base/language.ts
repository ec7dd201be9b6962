// The languages of every text, and the rule that picks one of them.
export const LANGS = ['id', 'en'] as const;
export type Lang = (typeof LANGS)[number];

/** `setting` is the settings field `language`; `locale` is the one of the operating system. */
export function resolveLang(setting: unknown, locale?: string): Lang {
  if (setting === 'id' || setting === 'en') return setting;
  // "in" is the old code of Indonesian; older systems still report it.
  return /^(id$|id[-_]|in$|in-)/.test((locale ?? '').toLowerCase()) ? 'id' : 'en';
}
