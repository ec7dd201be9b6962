// Says a text that is already on screen again in another language: finds the dictionary entry it came from and the
// values that filled it. A text that could mean two things stays as it is.
import type { Lang } from '../../shared/base/language';
import { dictionaryOf } from './dictionaries';
import { interpolate, isPluralEntry, keepPathTogether, localeOf, lookupKey, type TextValues } from './translator';

// Below this many letters a pattern would fit texts it never made.
const MIN_LITERAL_LENGTH = 6;
const MIN_EXACT_LENGTH = 2;

type Form = 'text' | 'one' | 'other';
type Source = { key: string; form: Form };
type Pattern = Source & { names: string[]; expression: RegExp; literalLength: number };
type ReverseIndex = { exact: Map<string, Source[]>; patterns: Pattern[] };

const escapeLiteral = (literal: string) => literal.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');

function addText(index: ReverseIndex, source: Source, text: string) {
  const pieces = text.split(/\{(\w+)\}/); // literals at even places, names of placeholders at odd ones
  const literals = pieces.filter((_, place) => place % 2 === 0);
  if (pieces.length === 1) {
    if (text.trim().length < MIN_EXACT_LENGTH) return;
    index.exact.set(text, [...(index.exact.get(text) ?? []), source]);
    return;
  }
  const literalLength = literals.join('').replace(/\s/g, '').length;
  if (literalLength < MIN_LITERAL_LENGTH) return;
  index.patterns.push({
    ...source,
    names: pieces.filter((_, place) => place % 2 === 1),
    expression: new RegExp(`^${literals.map(escapeLiteral).join('(.*?)')}$`, 's'),
    literalLength,
  });
}

function addTree(index: ReverseIndex, tree: object, path = '') {
  for (const [name, value] of Object.entries(tree)) {
    const key = path === '' ? name : `${path}.${name}`;
    if (typeof value === 'string') addText(index, { key, form: 'text' }, keepPathTogether(value));
    else if (isPluralEntry(value)) {
      addText(index, { key, form: 'one' }, value.one);
      addText(index, { key, form: 'other' }, value.other);
    } else addTree(index, value, key);
  }
}

export function buildReverseIndex(tree: object): ReverseIndex {
  const index: ReverseIndex = { exact: new Map(), patterns: [] };
  addTree(index, tree);
  index.patterns.sort((a, b) => b.literalLength - a.literalLength);
  return index;
}

/** Null unless the text is a whole number written the way the language groups its thousands. */
export function parseGroupedCount(text: string, lang: Lang): number | null {
  const isGrouped = lang === 'id' ? /^\d{1,3}(\.\d{3})*$/ : /^\d{1,3}(,\d{3})*$/;
  return isGrouped.test(text) ? Number(text.replace(/\D/g, '')) : null;
}

const writeNumber = (value: number, lang: Lang) => new Intl.NumberFormat(localeOf(lang)).format(value);

function localiseValue(value: string, from: Lang, to: Lang): string {
  const count = /[.,]/.test(value) ? parseGroupedCount(value, from) : null;
  return count === null ? value : writeNumber(count, to);
}

type Rendering = { tree: object; from: Lang; to: Lang };

function render({ key, form }: Source, captured: Record<string, string>, { tree, from, to }: Rendering): string | null {
  const entry = lookupKey(tree, key);
  const values: Record<string, string> = {};
  for (const [name, value] of Object.entries(captured)) values[name] = localiseValue(value, from, to);
  const fill = (text: string) => interpolate(text, values as TextValues, String);

  if (form === 'text') return typeof entry === 'string' ? fill(entry) : null;
  if (!isPluralEntry(entry)) return null;
  if (captured['count'] === undefined) return fill(entry[form]);
  const count = parseGroupedCount(captured['count'], from);
  if (count === null) return null;
  values['count'] = writeNumber(count, to);
  return fill(new Intl.PluralRules(localeOf(to)).select(count) === 'one' ? entry.one : entry.other);
}

/** The values that fill the placeholders; null when the text does not fit or fills one name in two ways. */
function capture({ expression, names }: Pattern, text: string): Record<string, string> | null {
  const match = expression.exec(text);
  if (!match) return null;
  const values: Record<string, string> = {};
  for (const [place, name] of names.entries()) {
    const value = match[place + 1]!;
    if ((values[name] ?? value) !== value) return null;
    values[name] = value;
  }
  return values;
}

function renderPatterns(text: string, patterns: readonly Pattern[], rendering: Rendering) {
  const renderings: Array<string | null> = [];
  let acceptedLength = 0;
  for (const pattern of patterns) {
    if (pattern.literalLength < acceptedLength) break; // a longer pattern already explains the text better
    const values = capture(pattern, text);
    if (!values) continue;
    acceptedLength = pattern.literalLength;
    renderings.push(render(pattern, values, rendering));
  }
  return renderings;
}

const indexes = new Map<Lang, ReverseIndex>();
function reverseIndexOf(lang: Lang): ReverseIndex {
  const index = indexes.get(lang) ?? buildReverseIndex(dictionaryOf(lang));
  indexes.set(lang, index);
  return index;
}

export function retranslate(text: string, index: ReverseIndex, rendering: Rendering): string {
  const exact = index.exact.get(text);
  const renderings = exact
    ? exact.map((source) => render(source, {}, rendering))
    : renderPatterns(text, index.patterns, rendering);
  const distinct = new Set(renderings.filter((rendered) => rendered !== null && rendered !== ''));
  const [only] = distinct;
  return distinct.size === 1 && only ? only : text;
}

export function retranslateToast(text: string, from: Lang, to: Lang): string {
  if (text === '' || from === to) return text;
  return retranslate(text, reverseIndexOf(from), { tree: dictionaryOf(to), from, to });
}
