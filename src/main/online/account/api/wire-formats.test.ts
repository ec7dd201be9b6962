/*
 * Checks how much damage an answer of the account API may have before it is refused. The first
 * table lays faulty fields over a valid answer and compares what the schema makes of them. The
 * second reads chat tokens with the lenient schema, then asks the strict one whether they may be
 * kept.
 */
import * as v from 'valibot';
import { expect, test } from 'vitest';
import { TOKEN_PREFIXES } from '../../../../shared/base/token-prefixes';
import { ChatTokenResponseSchema, ChatTokenWireSchema, DesktopMeSchema } from './wire-formats';

/**
 * Serves as the id of account, computer, team and member alike; the schemas check its form only.
 */
const id = 'd23cea1e-1a67-4790-9a56-b8ed4a7eeaae';
const words = { id: 'Halo', en: 'Hello' };
const notice = (code: string, more: object = {}) => ({ code, title: words, body: words, ...more });
const membership = { team_id: id, name: 'Shop', role: 'agent', status: 'active' };
/**
 * Valid as it stands, though it leaves out optional fields such as locale and latest_version. The
 * first row relies on that to see their fallbacks.
 */
const me = {
  account: { id, email: 'a@example.org', name: 'A', status: 'active' },
  notices: [],
  min_supported_version: '0.1.0',
  desktop_client: { id, name: 'desk' },
  server_time: '2026-01-01T00:00:00Z',
};

// Each row has a title, the fields to replace and the part of the result to compare; null means
// that the whole answer is refused. Code 'B' breaks the lower-case rule and drops its notice,
// while severity 'loud' only falls back to 'info'.
test.for<[string, object, object | null]>([
  ['missing fields fall back', {}, { account: { locale: 'id' }, latest_version: null, incoming_transfers: 0 }],
  [
    'a damaged notice is dropped',
    { notices: [notice('a'), notice('B'), notice('c', { severity: 'loud' })] },
    { notices: [{ code: 'a' }, { code: 'c', severity: 'info' }] },
  ],
  [
    'a notice cannot lead to another host',
    { notices: [notice('a', { action: { kind: 'open', path: '//evil.example' } })] },
    { notices: [{ action: { kind: 'open', path: null } }] },
  ],
  [
    'one damaged member makes the team unknown, not empty',
    { team: { version: 1, enabled: true, members: [{ id, name: 'B', role: 'king' }] } },
    { team: undefined },
  ],
  [
    'a name that turns text around is emptied',
    { teams: [{ ...membership, name: 'a\u202Eb' }, { team_id: id }] },
    { teams: [{ name: '', owner_name: null }] },
  ],
  ['too many teams are unknown', { teams: Array(21).fill(membership) }, { teams: undefined }],
  ['too many notices spoil it', { notices: Array(21).fill(notice('a')) }, null],
  ['a damaged minimum version spoils it', { min_supported_version: '9' }, null],
])('the account’s data: %s', ([, fields, expected]) => {
  const checked = v.safeParse(DesktopMeSchema, { ...me, ...fields });
  // The wrapping object lets a refused answer, which is null, go through toMatchObject too.
  expect({ read: checked.success ? checked.output : null }).toMatchObject({ read: expected });
});

test.for<[object, boolean]>([
  [{ token_type: 'Bearer', scope: 'chat' }, true],
  [{ token_type: 'Bearer', scope: 'full' }, false],
  [{ token_type: 'Bearer' }, false],
  [{ scope: 'chat' }, false],
])('a chat account’s tokens with %j are read; kept: %s', ([fields, isKept]) => {
  // Parsing must succeed in every row, or the test throws here. The lifetimes are left out on
  // purpose of the row data: their fallbacks lie within the strict ranges, so only scope and
  // token_type decide.
  const read = v.parse(ChatTokenWireSchema, {
    access_token: TOKEN_PREFIXES.accountAccess + 'a'.repeat(43),
    refresh_token: TOKEN_PREFIXES.accountRefresh + 'r'.repeat(43),
    desktop_client_id: id,
    account: { id },
    ...fields,
  });
  expect(v.is(ChatTokenResponseSchema, read)).toBe(isKept);
});
