// Finds settings by the words of their texts in both languages, by what else people call them, and by where they lie.

import type { SearchEntry } from '../../../kit/settings-pages/section-screen';
import type { LoadedSection } from '../../../kit/settings-pages/sections';
import type { AppTextKey } from '../../../logic/actions/attempt';
import { settingsAnchorLocation } from '../../../logic/settings-focus/settings-tabs';
import { translatorFor } from '../../../texts/dictionaries';
import type { Dictionary } from '../../../texts/id/dictionary';
import type { Translator } from '../../../texts/translator';

export type FoundEntry = { section: LoadedSection; entry: SearchEntry };

const MAX_RESULTS = 30;

/** Points for a word that equals a whole word of the text, begins one, or only lies in the text somewhere. */
const WEIGHTS = {
  title: [40, 30, 18],
  keywords: [20, 14, 8],
  otherTitle: [14, 12, 6],
  description: [10, 8, 4],
  info: [7, 5, 3],
  section: [10, 8, 4],
  tab: [10, 8, 4],
} as const;
type Field = keyof typeof WEIGHTS;
const FIELDS = Object.keys(WEIGHTS) as Field[];
/** All in plain words. */
type SearchTexts = Record<Field, string> & { phrases: readonly string[]; primary: readonly string[] };
type AppTranslator = Translator<Dictionary>;

/** Without accents, capitals and punctuation. */
export const plainWords = (text: string): string =>
  text
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim();

const isSectionItself = ({ entry, section }: FoundEntry) => entry.id === section.id;

/** Null for what is no single setting on the page. */
export const settingsEntryAnchor = (found: FoundEntry): string | null =>
  isSectionItself(found) || found.entry.tab ? null : found.entry.id;

export const settingsEntryTab = ({ entry }: FoundEntry): string | undefined =>
  entry.tab ?? settingsAnchorLocation(entry.id)?.tab;

export function settingsEntryTabLabel(found: FoundEntry): AppTextKey | undefined {
  const tab = settingsEntryTab(found);
  return tab === undefined ? undefined : found.section.tabs?.[tab];
}

function textsOf(found: FoundEntry, { t }: AppTranslator, other: AppTranslator): SearchTexts {
  const { entry, section } = found;
  const tabLabel = settingsEntryTabLabel(found);
  const phrases = (entry.keywords ?? []).map(plainWords);
  return {
    title: plainWords(t(entry.title)),
    otherTitle: plainWords(other.t(entry.title)),
    description: entry.description ? plainWords(t(entry.description)) : '',
    info: plainWords((entry.info ?? []).map((key) => t(key)).join(' ')),
    section: plainWords(t(`settings.tabs.${section.id}`)),
    tab: tabLabel ? plainWords(t(tabLabel)) : '',
    keywords: phrases.join(' '),
    phrases,
    primary: (entry.primary ?? []).map(plainWords),
  };
}

const knownTexts = new WeakMap<AppTranslator, { other: AppTranslator; byEntry: Map<SearchEntry, SearchTexts> }>();

/** Made once for each language, and anew when the other language's dictionary has arrived since. */
function settingsSearchTexts(found: FoundEntry, translator: AppTranslator): SearchTexts {
  const other = translatorFor(translator.lang === 'id' ? 'en' : 'id');
  const before = knownTexts.get(translator);
  const byEntry = before?.other === other ? before.byEntry : new Map<SearchEntry, SearchTexts>();
  const known = byEntry.get(found.entry);
  if (known) return known;
  const texts = textsOf(found, translator, other);
  knownTexts.set(translator, { other, byEntry: byEntry.set(found.entry, texts) });
  return texts;
}

function scoreOfWord(word: string, texts: SearchTexts): number {
  return FIELDS.reduce((sum, field) => {
    if (!texts[field].includes(word)) return sum;
    const [whole, beginning, inside] = WEIGHTS[field];
    const spaced = ` ${texts[field]} `;
    if (spaced.includes(` ${word} `)) return sum + whole;
    return sum + (spaced.includes(` ${word}`) ? beginning : inside);
  }, 0);
}

/** Nothing unless every word of the query is found. */
function scoreOf(query: string, texts: SearchTexts): number {
  const scores = query.split(' ').map((word) => scoreOfWord(word, texts));
  if (scores.includes(0)) return 0;
  const isNamed = texts.title === query || texts.phrases.includes(query);
  const bonus = isNamed ? 40 : texts.title.startsWith(query) ? 25 : 0;
  return scores.reduce((sum, score) => sum + score, bonus + (texts.primary.includes(query) ? 100 : 0));
}

/** The best first. */
export function searchSettings(
  typed: string,
  sections: readonly LoadedSection[],
  translator: AppTranslator,
): FoundEntry[] {
  const query = plainWords(typed);
  if (query === '') return [];
  return sections
    .flatMap((section) => section.search.map((entry): FoundEntry => ({ section, entry })))
    .map((found) => ({ found, score: scoreOf(query, settingsSearchTexts(found, translator)) }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score)
    .slice(0, MAX_RESULTS)
    .map(({ found }) => found);
}
