import { randomBytes } from 'node:crypto';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { seal, unseal } from '../../../host/desktop/secrets';
import { createDraftKeep } from './draft-keep';

const [ours, theirs] = ['0f8fad5b-d9cb-469f-a165-70867728950e', '7c9e6679-7425-40de-944b-e07fc1f90ae7'];
const [room, other] = ['a'.repeat(32), 'b'.repeat(32)];
const key = randomBytes(32);

function setup() {
  const holder = { slot: 'one', chatId: ours as string | null, folder: mkdtempSync(join(tmpdir(), 'hv-drafts-')) };
  const secrets = {
    isAvailable: () => true,
    encrypt: (text: string) => seal(key, text),
    decrypt: (bytes: Uint8Array) => unseal(key, bytes),
  };
  const warnings: string[] = [];
  const timers = { after: () => () => {} }; // the application ends before that
  const start = (askPage = () => {}) =>
    createDraftKeep({
      folders: () => [holder],
      secrets,
      askPage,
      timers,
      log: { warn: (text) => warnings.push(text) },
    });
  return { holder, start, warnings };
}

test('keeps drafts over a restart, sealed, and for the account that typed them alone', () => {
  const { holder, start } = setup();
  const edits = { [other]: { targetId: 'x3', text: 'Rahasia baru' } };
  const typed = {
    accountId: ours!,
    drafts: { [room]: 'Rahasia' },
    replies: { [room]: 'x1', [other]: 'x2' },
    edits,
    picked: { [room]: { [theirs!]: 'sari' } },
  };
  const keep = start();
  expect(keep.keepDrafts('one', { ...typed, accountId: theirs! })).toBe(false);
  expect(keep.keepDrafts('one', typed)).toBe(true);
  expect(keep.isWriting()).toBe(true);
  keep.saveLast();

  const next = start();
  expect(next.keptDrafts()).toEqual({ one: { ...typed, replies: { [room]: 'x1' } } });
  expect(next.isWriting()).toBe(false);
  expect(readFileSync(join(holder.folder, 'drafts.bin')).includes('Rahasia')).toBe(false);
  for (const chatId of [theirs!, null]) {
    holder.chatId = chatId;
    expect(next.keptDrafts()).toEqual({});
  }
  holder.chatId = ours!;
  next.keepDrafts('one', { ...typed, drafts: {} });
  expect(next.keptDrafts()['one']).toMatchObject({ drafts: {}, edits });
  next.keepDrafts('one', { ...typed, drafts: {}, edits: {} });
  expect([next.keptDrafts(), readdirSync(holder.folder)]).toEqual([{}, []]);
});

test('what the page hands over while the application ends is kept too', async () => {
  const { start } = setup();
  const typed = { accountId: ours!, replies: {}, edits: {}, picked: {} };
  const keep = start(() => {
    keep.keepDrafts('one', { ...typed, drafts: { [room]: 'To the last letter' } });
    keep.handedDraftsOver();
  });
  keep.keptDrafts(); // the page shows the chat
  keep.keepDrafts('one', { ...typed, drafts: { [room]: 'To the' } });
  await keep.saveLast();
  expect(start().keptDrafts()['one']?.drafts).toEqual({ [room]: 'To the last letter' });
});

test('drafts that cannot be written stay in memory, until they can', () => {
  const { holder, start } = setup();
  const { folder } = holder;
  const typed = { accountId: ours!, replies: {}, edits: {}, picked: {}, drafts: { [room]: 'Still here' } };
  const keep = start();
  writeFileSync(join(folder, 'file'), '');
  holder.folder = join(folder, 'file'); // nothing can be written below it
  keep.keepDrafts('one', typed);
  expect(keep.keptDrafts()).toEqual({ one: typed });
  rmSync(holder.folder);
  mkdirSync(holder.folder);
  void keep.saveLast();
  expect(start().keptDrafts()).toEqual({ one: typed });
});

test('a damaged file means no drafts', () => {
  const { holder, start, warnings } = setup();
  writeFileSync(join(holder.folder, 'drafts.bin'), 'x');
  expect([start().keptDrafts(), warnings.length]).toEqual([{}, 1]);
});
