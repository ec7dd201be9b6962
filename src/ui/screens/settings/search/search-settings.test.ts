import assert from 'node:assert/strict';
import { beforeAll, test } from 'vitest';
import type { LoadedSection } from '../../../kit/settings-pages/sections';
import { loadDictionary, translatorFor } from '../../../texts/dictionaries';
import { loadSections } from '../section-loaders';
import { searchSettings } from './search-settings';

let sections: readonly LoadedSection[];
beforeAll(async () => {
  await loadDictionary('en');
  sections = await loadSections();
});

const find = (lang: 'id' | 'en', query: string) =>
  searchSettings(query, sections, translatorFor(lang)).map(({ entry }) => entry.id);

const best: Array<[lang: 'id' | 'en', query: string, id: string | undefined]> = [
  ['en', 'dark mode', 'appearance.theme'],
  ['en', 'MODE, color', 'appearance.theme'],
  ['id', 'Color mode', 'appearance.theme'], // the other language's title
  ['id', 'langu', 'general.language'],
  ['en', 'workspace', 'workspaces'], // the section itself before what lies in it
  ['en', 'hárdware-accèleration', 'general.hardwareAcceleration'],
  ['en', 'mic', 'calls.devices'],
  ['en', 'default proxy', 'network.default'],
  ['id', 'keluar', 'account.signOut'],
  ['en', 'dark xylophone', undefined],
  ['en', ' “…” ', undefined],
];
test('what people call it finds every setting', () => {
  const unnamed = sections.flatMap(({ search }) => search.filter(({ keywords = [] }) => keywords.length < 2));
  assert.deepEqual(
    unnamed.map(({ id }) => id),
    [],
  );
});

for (const [lang, query, id] of best) {
  test(`${lang}: ${query}`, () => assert.equal(find(lang, query)[0], id));
}
