// Looks up texts in two languages and fills in their `{placeholders}`.
import type { Lang } from '../../../shared/base/language';
import { inOwnDirection } from '../../../shared/base/own-direction';

export type TextTable = Readonly<Record<string, Readonly<Record<Lang, string>>>>;
export type TextParams = Readonly<Record<string, string | number>>;

/** A feature with many texts of its own makes a lookup over its own table. */
export function createLookup<T extends TextTable>(table: T) {
  return (lang: Lang, key: keyof T, params?: TextParams): string => {
    const template = table[key]![lang];
    if (!params) return template;
    // One pass: braces inside a value, such as a file's name, stay as they are.
    return template.replace(/\{(\w+)\}/g, (placeholder, name: string) =>
      Object.hasOwn(params, name) ? inOwnDirection(String(params[name])) : placeholder,
    );
  };
}
