/*
 * Checks the mapping from facts about an account being added to what the dialog shows, without
 * drawing anything. A small helper lays a few changed facts over a base set and resolves the view
 * from them. The tests then look at the chosen view, at whether a retry is offered, and at the
 * text for screen readers.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { HvChatAddFailure, HvChatAddLogin } from '../../../../shared/chat/hvchat-state';
import { hvChatTranslatorFor } from '../../../texts/chat/chat-translator';
import { type AddFacts, addAnnouncement, resolveAddView } from './add-flow';

const translator = hvChatTranslatorFor('id');
const login: HvChatAddLogin = {
  userCode: 'AB12',
  verificationUri: 'https://example.org/device',
  verificationUriComplete: 'https://example.org/device?code=AB12',
  expiresAt: '2026-01-01T00:00:00.000Z',
  intervalS: 5,
  browserOpened: true,
};
const relogin = null;
/**
 * Started, but with nothing reported yet: the base on which an empty override gives 'starting'
 * rather than 'intro'.
 */
const idle: AddFacts = { flow: null, isStarted: true, isFinished: false, startFailure: null, answered: null };
const view = (facts: Partial<AddFacts>) => resolveAddView(translator, { ...idle, ...facts }, { max: 5, label: 'Toko' });

test('the dialog follows the flow, whichever of its reports comes first', () => {
  // The fifth row keeps the answered login beside a completing flow: the later stage must win, so
  // the code does not come back.
  const cases: ReadonlyArray<readonly [Partial<AddFacts>, string]> = [
    [{ isStarted: false }, 'intro'],
    [{}, 'starting'],
    [{ answered: login }, 'code'],
    [{ flow: { relogin, state: 'polling', login, offline: false } }, 'code'],
    [{ flow: { relogin, state: 'completing' }, answered: login }, 'completing'],
    [{ isFinished: true }, 'completing'],
    [{ flow: { relogin, state: 'failed', error: 'limit' } }, 'failed'],
    [{ startFailure: { ok: false, error: 'busy' } }, 'failed'],
  ];
  for (const [facts, expected] of cases) assert.equal(view(facts).view, expected, JSON.stringify(facts));
});

test('only what can end otherwise may be tried again', () => {
  const failed = (error: HvChatAddFailure) => view({ flow: { relogin, state: 'failed', error } });
  assert.deepEqual(
    (['limit', 'no_keyring', 'expired', 'other_login'] as const).map((error) => failed(error).canRetry),
    [false, false, true, true],
  );
  assert.equal(failed('other_login').hasOtherLogin, true);
});

test('a screen reader spells the code', () => {
  // The letters are parted by spaces, so 'AB12' must come out as 'A B 1 2'.
  assert.match(addAnnouncement(translator, view({ answered: login })), /A B 1 2/);
});
