/*
 * Runs a table of right clicks through the menu builder and compares the result as one line of
 * text. Each row changes a few facts or options of a plain click on a web page, so it shows just
 * what makes its entries appear. The text also covers order, separators and disabled entries. What
 * the entries do when chosen is not tested here.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { ContextMenuFacts, MenuEntry } from '../../../host/api';
import type { ContextMenuActions } from '../../services/views/views-deps';
import { buildContextMenu, type ContextMenuOptions } from './context-menu';

/**
 * Nothing is under the pointer: no link, picture, selection or text field. The `can` flags alone
 * bring no entry, which is why the first row expects an empty menu.
 */
const plain: ContextMenuFacts = {
  x: 1,
  y: 2,
  pageUrl: 'https://chat.example/room',
  linkUrl: '',
  sourceUrl: '',
  mediaType: 'none',
  hasImage: false,
  selection: '',
  isEditable: false,
  misspelledWord: '',
  suggestions: [],
  can: { undo: false, redo: false, cut: true, copy: true, paste: true, delete: true, selectAll: true },
};
const SERVICE: ContextMenuOptions = { lang: 'en', allowLinks: true, allowInspect: false };

/** Labels; "-" is a line, "(…)" an entry that cannot be chosen. */
const describe = (entries: readonly MenuEntry[]) =>
  entries.map((entry) =>
    entry.type === 'separator' ? '-' : entry.isEnabled === false ? `(${entry.label})` : entry.label,
  );

/**
 * Undo and redo stand in brackets because `plain` says that they are not possible.
 */
const EDITING = '(Undo) (Redo) - Cut Copy Paste - Select all';
/**
 * The string spreads into eight suggestions, of which the menu should show the first five.
 */
const misspelled = { isEditable: true, misspelledWord: 'teh', suggestions: [...'12345678'] };
const IMAGE = { mediaType: 'image', hasImage: true } as const;

/**
 * Name, changed facts, changed options and expected labels. Among the pictures, a web address gets
 * all three entries, while a file or a blob of another origin can only be copied. A blob of the
 * page's own origin can be saved too, but its address is not offered.
 */
const menus: Array<[string, Partial<ContextMenuFacts>, Partial<ContextMenuOptions>, string]> = [
  ['plain text', {}, {}, ''],
  ['plain text, for developers', {}, { allowInspect: true }, 'Inspect element'],
  ['a blank selection', { selection: ' \n' }, {}, ''],
  ['a selection', { selection: 'hi' }, {}, 'Copy'],
  ['a misspelled word', misspelled, {}, `1 2 3 4 5 Add to dictionary - ${EDITING}`],
  [
    'a word nobody knows',
    { ...misspelled, suggestions: [] },
    {},
    `(No spelling suggestions) Add to dictionary - ${EDITING}`,
  ],
  ['a link to write to', { linkUrl: 'mailto:a@b.example' }, {}, ''],
  [
    'a picture in a link',
    { ...IMAGE, linkUrl: 'https://a.example/', sourceUrl: 'https://a.example/x.png' },
    {},
    'Open link in browser Copy link address - Save image Copy image Copy image address',
  ],
  ['a file of this computer', { ...IMAGE, sourceUrl: 'file:///x.png' }, {}, 'Copy image'],
  ['a picture of another page', { ...IMAGE, sourceUrl: 'blob:https://b.example/1' }, {}, 'Copy image'],
  ['a picture of the page', { ...IMAGE, sourceUrl: 'blob:https://chat.example/1' }, {}, 'Save image Copy image'],
  [
    'a picture in the main page',
    { ...IMAGE, linkUrl: 'https://a.example/', sourceUrl: 'https://a.example/x.png' },
    { allowLinks: false },
    '',
  ],
];
for (const [name, facts, options, labels] of menus) {
  test(name, () => {
    // The empty object is enough for the actions, because building the menu only stores the
    // handlers and none is called here.
    const entries = buildContextMenu({ ...plain, ...facts }, {} as ContextMenuActions, { ...SERVICE, ...options });
    assert.equal(describe(entries).join(' '), labels);
  });
}
