// Finds settings by the words of their texts in both languages, by what else people call them, and by where they lie.
import type { AppTextKey } from '../../../logic/actions/attempt';
import { findSettingsTab } from '../../../logic/settings-focus/settings-tabs';
import { translatorFor } from '../../../texts/dictionaries';
import type { Dictionary } from '../../../texts/id/dictionary';
import type { Translator } from '../../../texts/translator';
import type { SearchEntry } from '../section-screen';
import type { LoadedSection } from '../sections';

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
type SearchTexts = Record<Field, string>;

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
export const anchorOfEntry = (found: FoundEntry): string | null =>
  isSectionItself(found) || found.entry.tab ? null : found.entry.id;

export const tabOfEntry = ({ entry }: FoundEntry): string | undefined => entry.tab ?? findSettingsTab(entry.id)?.tab;

export function tabLabelOfEntry(found: FoundEntry): AppTextKey | undefined {
  const tab = tabOfEntry(found);
  return tab === undefined ? undefined : found.section.tabs?.[tab];
}

function textsOf(found: FoundEntry, { t, lang }: Translator<Dictionary>): SearchTexts {
  const { entry, section } = found;
  const tabLabel = tabLabelOfEntry(found);
  const other = translatorFor(lang === 'id' ? 'en' : 'id');
  const texts: SearchTexts = {
    title: t(entry.title),
    otherTitle: other.t(entry.title),
    description: entry.description ? t(entry.description) : '',
    info: (entry.info ?? []).map((key) => t(key)).join(' '),
    section: t(`settings.tabs.${section.id}`),
    tab: tabLabel ? t(tabLabel) : '',
    keywords: (entry.keywords ?? []).join(' '),
  };
  return Object.fromEntries(Object.entries(texts).map(([field, text]) => [field, plainWords(text)])) as SearchTexts;
}

function scoreOfWord(word: string, texts: SearchTexts): number {
  return (Object.keys(WEIGHTS) as Field[]).reduce((sum, field) => {
    const [whole, beginning, inside] = WEIGHTS[field];
    const words = texts[field].split(' ');
    if (words.includes(word)) return sum + whole;
    if (words.some((known) => known.startsWith(word))) return sum + beginning;
    return texts[field].includes(word) ? sum + inside : sum;
  }, 0);
}

const includesPhrase = (phrases: readonly string[] = [], query: string) =>
  phrases.some((phrase) => plainWords(phrase) === query);

/** Nothing unless every word of the query is found. */
function scoreOf(query: string, { entry }: FoundEntry, texts: SearchTexts): number {
  const scores = query.split(' ').map((word) => scoreOfWord(word, texts));
  if (scores.includes(0)) return 0;
  const isNamed = texts.title === query || includesPhrase(entry.keywords, query);
  const bonus = isNamed ? 40 : texts.title.startsWith(query) ? 25 : 0;
  return scores.reduce((sum, score) => sum + score, bonus + (includesPhrase(entry.primary, query) ? 100 : 0));
}

/** The best first. */
export function searchSettings(
  typed: string,
  sections: readonly LoadedSection[],
  translator: Translator<Dictionary>,
): FoundEntry[] {
  const query = plainWords(typed);
  if (query === '') return [];
  return sections
    .flatMap((section) => section.search.map((entry): FoundEntry => ({ section, entry })))
    .map((found) => ({ found, score: scoreOf(query, found, textsOf(found, translator)) }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score)
    .slice(0, MAX_RESULTS)
    .map(({ found }) => found);
}
