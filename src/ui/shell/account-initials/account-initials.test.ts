import assert from 'node:assert/strict';
import { test } from 'vitest';
import { accountInitialsMap } from './account-initials';

const catalog = [
  { id: 'whatsapp', name: 'WhatsApp' },
  { id: 'gmail', name: 'Google Mail' },
];
const accounts = (type: string, names: string[]) =>
  names.map((name, place) => ({ id: `${type}-${place}`, type, name }));
const textsOf = (type: string, names: string[]) => {
  const initials = accountInitialsMap(accounts(type, names), catalog);
  return accounts(type, names).map(({ id }) => initials.get(id)?.text);
};

const cases: Array<[name: string, type: string, names: string[], expected: Array<string | undefined>]> = [
  ['the only one of its kind', 'whatsapp', ['WhatsApp'], [undefined]],
  ['services of any address', 'custom', ['Satu', 'Dua'], ['S', 'D']],
  ['two words of their own', 'whatsapp', ['WhatsApp Toko Sari', 'whatsapp: kantor'], ['TS', 'K']],
  ['a bare name beside one with the same letter', 'whatsapp', ['WhatsApp', 'WhatsApp Work'], ['W', 'WO']],
  ['a bare name beside numbered ones', 'whatsapp', ['WhatsApp 1', 'WhatsApp 2', 'WhatsApp'], ['1', '2', '3']],
  ['a number that is taken', 'whatsapp', ['Budi', '1', 'Budi'], ['2', '1', '3']],
  ['several words in the name of the kind', 'gmail', ['Google Mail Budi', 'Mail Ani'], ['B', 'A']],
  ['a kind that the catalog lacks', 'chat', ['Chat Ani', '💬'], ['A', '?']],
];
for (const [name, type, names, expected] of cases) {
  test(name, () => assert.deepEqual(textsOf(type, names), expected));
}

test('a service of any address needs no initials once it has an icon', () => {
  const [first, ...others] = accounts('custom', ['Satu', 'Dua', 'Tiga']);
  const initials = accountInitialsMap([{ ...first!, iconDataUrl: 'data:image/png;base64,' }, ...others], catalog);
  assert.deepEqual([...initials.keys()], ['custom-1', 'custom-2']);
});

test('accounts of one kind differ in colour as long as there are colours', () => {
  const many = accounts(
    'whatsapp',
    Array.from({ length: 10 }, (_, number) => `Akun ${number}`),
  );
  const colors = new Set([...accountInitialsMap(many, catalog).values()].map(({ color }) => color));
  assert.equal(colors.size, many.length);
});
