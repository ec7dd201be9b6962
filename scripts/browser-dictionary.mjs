// Turns a Hunspell dictionary (an `.aff` and a `.dic` file) into the one file that Chromium reads: `.bdic`. Its layout
// stands in `bdict.h` in Chromium's own Hunspell. Text is UTF-8 there, but flags keep their bytes, so all text is
// handled here as strings of bytes.
import { createHash } from 'node:crypto';

const HEADER_BYTES = 32;
const AFFIX_HEADER_BYTES = 16;
const MOST_LIST_CHILDREN = 15;
/** Larger numbers do not fit into a leaf itself, and stand behind it. */
const LARGEST_SHORT_GROUP = 0x1ffe;
const MOST_GROUPS = 32;
const BYTE_ORDER_MARK = /^\xef\xbb\xbf/;

const bytes = (text) => Buffer.from(text, 'latin1');
/** Not `trim` or `\s`: they would take a part of "à" for a space. */
const readLines = (file) =>
  file
    .toString('latin1')
    .replace(BYTE_ORDER_MARK, '')
    .split(/[ \t]*\r?\n[ \t]*/);

export function makeBrowserDictionary({ affixes, words }) {
  const { groups, rules, replacements, commands, toUtf8 } = readAffixes(readLines(affixes));
  const entries = readWords(readLines(words).slice(1), groups, toUtf8); // the first line is their number
  const affixPart = writeAffixes({ groups, rules, replacements, commands });
  const root = plantTree(entries, 0, entries.length, 0);
  const file = Buffer.alloc(HEADER_BYTES + affixPart.length + root.size);
  affixPart.copy(file, HEADER_BYTES);
  writeNode(file, HEADER_BYTES + affixPart.length, root);
  file.write('BDic', 'latin1');
  file.writeUInt16LE(2, 4);
  file.writeUInt32LE(HEADER_BYTES, 8);
  file.writeUInt32LE(HEADER_BYTES + affixPart.length, 12);
  createHash('md5').update(file.subarray(HEADER_BYTES)).digest().copy(file, 16);
  return file;
}

/** The browser wants each set of flags once, and its number wherever the set is used. */
function createGroups() {
  const numbers = new Map();
  return {
    isNumbered: false, // the dictionary has numbers already
    list: () => [...numbers.keys()],
    add: (flags) => numbers.set(flags, numbers.size + 1),
    numberOf(flags) {
      if (this.isNumbered) return Number(flags);
      if (!numbers.has(flags)) this.add(flags);
      return numbers.get(flags);
    },
  };
}

function readAffixes(lines) {
  const encoding = lines.find((line) => line.startsWith('SET '))?.split(/[ \t]+/)[1] ?? 'ISO8859-1';
  const decoder = new TextDecoder(encoding, { fatal: true });
  const toUtf8 = (text) =>
    encoding === 'UTF-8' ? text : Buffer.from(decoder.decode(bytes(text)), 'utf8').toString('latin1');
  const groups = createGroups();
  const [rules, replacements, commands] = [[], [], []];
  const counted = new Set(); // the first line of a table only says how long it is
  const isCount = (name) => !counted.has(name) && counted.add(name);

  groups.isNumbered = lines.some((line) => line.startsWith('AF '));
  for (const line of lines) {
    const [name, ...words] = line.split(/[ \t]+/);
    if (name === '' || name.startsWith('#') || name === 'SET') continue;
    if (name === 'IGNORE' || name === 'COMPLEXPREFIXES') throw new Error(`the browser does not know ${name}`);
    if (name === 'AF') {
      if (!isCount(name)) groups.add(words[0]);
    } else if (name === 'REP') {
      if (!isCount(name)) replacements.push(words.slice(0, 2).map((word) => toUtf8(word).replaceAll('_', ' ')));
    } else if (name === 'PFX' || name === 'SFX') {
      const [flag, strip, added = '', condition = '.'] = words;
      if (isCount(name + flag)) rules.push([name, flag, strip, added].join(' '));
      else {
        const [, text, flags] = added.match(/^([^/]*)\/?(.*)$/s);
        const group = flags && `/${groups.numberOf(flags)}`;
        rules.push([name, flag, toUtf8(strip), toUtf8(text) + group, toUtf8(condition)].join(' '));
      }
    } else {
      const isText = /^(?:TRY|MAP|KEY|WORDCHARS|BREAK|ICONV|OCONV|PHONE)$/.test(name);
      commands.push([name, ...(isText ? words.map(toUtf8) : words)].join(' '));
    }
  }
  return { groups, rules, replacements, commands, toUtf8 };
}

/** In the order of their bytes, each with the numbers of its sets of flags. */
function readWords(lines, groups, toUtf8) {
  const found = new Map();
  for (const line of lines) {
    // A slash may belong to the word, and what is said about the word's grammar does not matter here.
    const [, word, flags] = line.match(/^((?:\\\/|[^/\t])+?)(?:\/([^ \t]+))?(?:\t.*|[ \t]+[a-z]{2}:.*)?$/s) ?? [];
    if (!word) continue;
    const text = toUtf8(word.replaceAll('\\/', '/'));
    const numbers = found.get(text) ?? new Set();
    found.set(text, numbers.add(flags ? groups.numberOf(flags) : 0));
  }
  return [...found]
    .map(([text, numbers]) => ({ text, groups: [...numbers].sort((a, b) => b - a).slice(0, MOST_GROUPS) }))
    .sort((a, b) => (a.text < b.text ? -1 : 1));
}

function writeAffixes({ groups, rules, replacements, commands }) {
  const list = (lines) => `${lines.map((line) => `${line}\0`).join('')}\0`;
  const sets = groups.list();
  const tables = [
    list([`AF ${sets.length}`, ...sets.map((flags) => `AF ${flags}`)]),
    list(rules),
    list(replacements.flat()),
    list(commands),
  ];
  const header = Buffer.alloc(AFFIX_HEADER_BYTES);
  let start = HEADER_BYTES + AFFIX_HEADER_BYTES;
  for (const [at, table] of tables.entries()) {
    header.writeUInt32LE(start, at * 4);
    start += table.length;
  }
  return Buffer.concat([header, ...tables.map(bytes)]);
}

/** The words from `from` to `to` share their first `depth` bytes. How a node is written depends on the size below it. */
function plantTree(words, from, to, depth) {
  if (to - from === 1) return makeLeaf(words[from], depth);
  const children = [];
  for (let at = from; at < to; ) {
    const { text } = words[at];
    let end = at + 1;
    while (end < to && text.length > depth && words[end].text[depth] === text[depth]) end++;
    const byte = text.length > depth ? text.charCodeAt(depth) : 0; // 0: the word ends here
    children.push({ byte, node: plantTree(words, at, end, byte === 0 ? depth : depth + 1) });
    at = end;
  }
  const below = children.reduce((sum, { node }) => sum + node.size, 0);
  if (children.length <= MOST_LIST_CHILDREN && below <= 0xffff) {
    const entryBytes = below <= 0xff ? 2 : 3;
    return { kind: 'list', children, entryBytes, size: 1 + children.length * entryBytes + below };
  }
  const hasEnd = children[0].byte === 0;
  const first = children[hasEnd ? 1 : 0].byte;
  const length = children.at(-1).byte - first + 1;
  const sizeWith = (entryBytes) => 3 + (length + (hasEnd ? 1 : 0)) * entryBytes + below;
  const entryBytes = sizeWith(2) <= 0xffff ? 2 : 4;
  return { kind: 'table', children, entryBytes, hasEnd, first, length, size: sizeWith(entryBytes) };
}

function makeLeaf({ text, groups }, depth) {
  const rest = text.slice(depth);
  const [first] = groups;
  const isShort = first <= LARGEST_SHORT_GROUP;
  const more = isShort ? groups.slice(1) : groups;
  const size = 2 + (rest ? rest.length + 1 : 0) + (more.length > 0 ? more.length * 2 + 2 : 0);
  return { kind: 'leaf', rest, first: isShort ? first : LARGEST_SHORT_GROUP + 1, more, size };
}

function writeNode(file, start, node) {
  if (node.kind === 'leaf') return writeLeaf(file, start, node);
  const { children, entryBytes } = node;
  let childStart = start + node.size - children.reduce((sum, child) => sum + child.node.size, 0);
  if (node.kind === 'list') {
    const firstChild = childStart;
    file[start] = (entryBytes === 2 ? 0xe0 : 0xf0) | children.length;
    for (const [at, child] of children.entries()) {
      const entry = start + 1 + at * entryBytes;
      file[entry] = child.byte;
      file.writeUIntLE(childStart - firstChild, entry + 1, entryBytes - 1);
      writeNode(file, childStart, child.node);
      childStart += child.node.size;
    }
    return;
  }
  const { hasEnd, first, length } = node;
  file.set([0xc0 | (entryBytes === 4 ? 2 : 0) | (hasEnd ? 1 : 0), first, length], start);
  for (const child of children) {
    const place = child.byte === 0 ? 0 : child.byte - first + (hasEnd ? 1 : 0);
    // Long addresses count from the file's start, short ones from the node's.
    file.writeUIntLE(entryBytes === 4 ? childStart : childStart - start, start + 3 + place * entryBytes, entryBytes);
    writeNode(file, childStart, child.node);
    childStart += child.node.size;
  }
}

function writeLeaf(file, start, { rest, first, more }) {
  file[start] = (first >> 8) | (rest ? 0x40 : 0) | (more.length > 0 ? 0x20 : 0);
  file[start + 1] = first & 0xff;
  let at = start + 2;
  if (rest) at += file.write(`${rest}\0`, at, 'latin1');
  if (more.length === 0) return;
  for (const number of [...more, 0xffff]) at = file.writeUInt16LE(number, at);
}
