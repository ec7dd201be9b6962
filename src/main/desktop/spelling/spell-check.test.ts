import { expect, test } from 'vitest';
import { chooseSpellLanguages } from './spell-check';

const choices: Array<[offered: string[], wanted: string[], chosen: string[]]> = [
  [['en-GB', 'fr'], ['en-US'], ['en-GB']],
  [
    ['id', 'en-US'],
    ['id', 'en-US', 'ID'],
    ['id', 'en-US'],
  ],
  [['en', 'en-GB'], ['en-US', 'de'], ['en']],
];
test('checks spelling in the nearest languages that there are', () => {
  expect(choices.map(([offered, wanted]) => chooseSpellLanguages(offered, wanted))).toEqual(
    choices.map(([, , chosen]) => chosen),
  );
});
