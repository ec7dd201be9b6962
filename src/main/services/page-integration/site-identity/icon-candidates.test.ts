import assert from 'node:assert/strict';
import { test } from 'vitest';
import { rankCandidates } from './icon-candidates';

const site = 'https://acme.example';
const rank = (...addresses: string[]) => rankCandidates(addresses, `${site}/chat`).map(({ address }) => address);

test('prefers what is sharp, and guesses last', () => {
  const best = ['/icon.svg', '/icon-1024x1024.png', '/icon-192.png', '/apple-touch-icon.png', '/favicon-32x32.png']; // 100, 92, 84, 80, 64
  const rest = ['/other.ico', '/favicon-16x16.png', '/icon.gif', '/favicon.ico', '/mask-icon.svg'];
  const all = [...best, ...rest].map((path) => site + path);
  const named = all.filter((address) => !address.endsWith('/favicon.ico'));
  assert.deepEqual(rank(...named.toSorted()), all);
});

test('leaves out what is no plain web address or picture, and what comes twice', () => {
  const picture = 'data:image/png;base64,AAAA';
  const wrong = ['', 'icon.png', 'file:///icon.png', 'https://me:secret@acme.example/icon.png', 'data:text/html,hi'];
  const huge = `data:image/png;base64,${'A'.repeat(700_000)}`;
  assert.deepEqual(rank(...wrong, huge, picture, `${site}/a.ico`, picture), [
    `${site}/a.ico`,
    `${site}/favicon.ico`,
    picture, // it may show how much is unread just now
  ]);
});
