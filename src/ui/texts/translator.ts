// Finds texts by their dotted key and fills their placeholders.
import type { Lang } from '../../shared/base/language';
import { inOwnDirection } from '../../shared/base/own-direction';

/** Two forms of a text that counts something. A record with any other key is a group of texts. */
export type PluralEntry = { readonly one: string; readonly other: string };
export type TextTree = { readonly [name: string]: string | PluralEntry | TextTree };

type IsPlural<Node> = Node extends PluralEntry ? ([keyof Node] extends ['one' | 'other'] ? true : false) : false;

/** The dotted keys of all texts in a tree, so that the compiler knows a misspelt one. */
export type TextKey<Tree> = {
  [Name in keyof Tree & string]: Tree[Name] extends string
    ? Name
    : IsPlural<Tree[Name]> extends true
      ? never
      : `${Name}.${TextKey<Tree[Name]>}`;
}[keyof Tree & string];

/** The dotted keys of all plural entries. */
export type PluralKey<Tree> = {
  [Name in keyof Tree & string]: Tree[Name] extends string
    ? never
    : IsPlural<Tree[Name]> extends true
      ? Name
      : `${Name}.${PluralKey<Tree[Name]>}`;
}[keyof Tree & string];

export type TextValues = Readonly<Record<string, string | number | undefined>>;

export type Translator<Tree> = {
  readonly lang: Lang;
  readonly locale: string;
  num(value: number): string;
  /** A key without a text answers itself, so that nothing is ever blank. */
  t(key: TextKey<Tree>, values?: TextValues): string;
  /** Picks the form for `count`, which also fills the placeholder of that name. */
  tp(key: PluralKey<Tree>, count: number, values?: TextValues): string;
};

const MAX_CACHED_KEYS = 5_000;

export const localeOf = (lang: Lang) => (lang === 'id' ? 'id-ID' : 'en-US');

export const isPluralEntry = (value: unknown): value is PluralEntry => {
  if (typeof value !== 'object' || value === null) return false;
  const { one, other } = value as Partial<PluralEntry>;
  return typeof one === 'string' && typeof other === 'string' && Object.keys(value).length === 2;
};

/** A line may break after the sign in "Settings › Privacy", never before it. */
export const keepPathTogether = (text: string) => text.replace(/ (?=[›→] )/g, '\u00a0');

export function lookupKey(tree: object, key: string): string | PluralEntry | undefined {
  let value: unknown = tree;
  for (const name of key.split('.')) {
    if (typeof value !== 'object' || value === null || isPluralEntry(value) || !Object.hasOwn(value, name)) return;
    value = (value as Record<string, unknown>)[name];
  }
  if (typeof value === 'string') return keepPathTogether(value);
  return isPluralEntry(value) ? value : undefined;
}

/** A placeholder without a value stays as it is written. */
export function interpolate(template: string, values: TextValues | undefined, formatNumber: (value: number) => string) {
  if (!values) return template;
  return template.replace(/\{(\w+)\}/g, (placeholder, name: string) => {
    const value = Object.hasOwn(values, name) ? values[name] : undefined;
    if (value === undefined) return placeholder;
    return typeof value === 'number' ? formatNumber(value) : inOwnDirection(value);
  });
}

export function createTranslator<Tree extends object>(
  lang: Lang,
  tree: Tree,
  onMissingKey: (key: string) => void = () => {},
): Translator<Tree> {
  const locale = localeOf(lang);
  // Made when a text first needs them: together they would take longer than drawing the start screen.
  let numbers: Intl.NumberFormat | undefined;
  let plurals: Intl.PluralRules | undefined;
  const found = new Map<string, string | PluralEntry | undefined>();

  function find(key: string) {
    if (!found.has(key)) {
      if (found.size >= MAX_CACHED_KEYS) found.clear(); // keys can be built from data
      found.set(key, lookupKey(tree, key));
    }
    return found.get(key);
  }

  function num(value: number) {
    numbers ??= new Intl.NumberFormat(locale);
    return numbers.format(value);
  }

  return Object.freeze({
    lang,
    locale,
    num,
    t(key: TextKey<Tree>, values?: TextValues) {
      const text = find(key);
      if (typeof text === 'string') return interpolate(text, values, num);
      onMissingKey(key);
      return key;
    },
    tp(key: PluralKey<Tree>, count: number, values?: TextValues) {
      const entry = find(key);
      if (!isPluralEntry(entry)) {
        onMissingKey(key);
        return key;
      }
      plurals ??= new Intl.PluralRules(locale);
      const form = plurals.select(count) === 'one' ? entry.one : entry.other;
      return interpolate(form, { ...values, count }, num);
    },
  });
}
