import assert from 'node:assert/strict';
import { test } from 'vitest';
import { type Lang, resolveLang } from '../../../shared/base/language';
import { appTexts } from './app-texts';
import { errorTexts } from './error-texts';
import { menuTexts } from './menu-texts';
import { privacyScreenTexts } from './privacy-screen-texts';
import { serviceTexts } from './service-texts';
import { t } from './texts';

const languages: Array<[setting: unknown, locale: string | undefined, Lang]> = [
  ['en', 'id-ID', 'en'],
  ['id', 'en-US', 'id'],
  ['system', 'id-ID', 'id'],
  ['system', 'ID_ID', 'id'],
  ['system', 'in', 'id'],
  ['system', 'in_ID', 'en'],
  ['system', 'idx', 'en'],
  ['fr', 'id', 'id'],
  [undefined, undefined, 'en'],
];
for (const [setting, locale, lang] of languages) {
  test(`the setting ${setting} with the locale ${locale} gives ${lang}`, () => {
    assert.equal(resolveLang(setting, locale), lang);
  });
}

test('fills in what it is given, once', () => {
  assert.equal(t('en', 'menu.serviceN', { n: 3 }), 'Service 3');
  assert.equal(t('en', 'menu.serviceN'), 'Service {n}');
  assert.equal(t('en', 'err.invalidArgument', {}), 'Invalid data: {detail}');
  assert.equal(t('id', 'notif.accountTitle', { title: '{account}', account: 'A' }), '{account} · A');
});

test('both languages have the same placeholders, and no key is in two groups', () => {
  const tables = [errorTexts, menuTexts, serviceTexts, appTexts, privacyScreenTexts];
  const groups = tables.flatMap((table) => Object.entries(table));
  assert.equal(new Set(groups.map(([key]) => key)).size, groups.length);
  const placeholders = (text: string) => (text.match(/\{\w+\}/g) ?? []).sort();
  for (const [key, { id, en }] of groups) assert.deepEqual(placeholders(id), placeholders(en), key);
});
