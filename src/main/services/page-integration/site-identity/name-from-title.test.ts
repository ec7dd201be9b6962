import assert from 'node:assert/strict';
import { test } from 'vitest';
import { nameFromTitle } from './name-from-title';

const cases: Array<[title: string, name: string | null]> = [
  ['(3) Inbox - Acme Mail', 'Acme Mail'],
  ['[12] Chat · Team Space', 'Team Space'],
  ['(99+) Acme', 'Acme'],
  ['• Acme (2)', 'Acme'],
  ['微信 (3) | Acme', 'Acme'],
  ['Dashboard | Acme CRM', 'Acme CRM'],
  ['Acme | Home', 'Acme'],
  ['Sign in to Acme', 'Acme'],
  ['Selamat datang di Acme', 'Acme'],
  ['Acme: Projects: Board', 'Acme: Projects: Board'],
  [`${'a'.repeat(70)} | Home`, 'a'.repeat(60)],
  ['Welcome!', null],
  ['Home - Loading...', null],
  ['Just a moment...', null],
  ['404 Not Found', null],
  ['acme.example/login', null],
  ['https://other.example/a', null],
  ['10.0.0.5:8080/setup', null],
  ['Acme | acme.example', null],
];
for (const [title, name] of cases) {
  test(`"${title.slice(0, 30)}" gives ${name === null ? 'no name' : 'a name'}`, () =>
    assert.equal(nameFromTitle(title, 'https://acme.example/login'), name));
}
