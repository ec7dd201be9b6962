import { expect, test } from 'vitest';
import { showsResults } from './chat-search';

const OLD = ['Sari', 'Budi', 'Team', 'Dewi'];

test.each<[string, string[], { hasHeading?: boolean; old?: string[] }, boolean]>([
  ['the old rows', OLD, {}, false],
  ['the old rows after a new message', ['Rina', 'Sari', 'Budi', 'Team'], {}, false],
  ['chats under a heading', ['Budi'], { hasHeading: true }, true],
  ['a heading above the only chat that there is', ['Budi'], { hasHeading: true, old: ['Budi'] }, true],
  ['other rows, in a page without headings', ['Budi', 'Budi 2'], {}, true],
  ['no rows', [], {}, true],
  ['a pane that is still empty', [], { old: [] }, false],
])('%s', (_, titles, { hasHeading = false, old = OLD }, isAnswer) => {
  const rowsOf = (names: string[]) => names.map((title, place) => ({ title, place: String(place), isChat: true }));
  expect(showsResults({ hasHeading: false, rows: rowsOf(old) }, { hasHeading, rows: rowsOf(titles) })).toBe(isAnswer);
});
