import assert from 'node:assert/strict';
import * as v from 'valibot';
import { test } from 'vitest';
import { CATEGORY_ORDER } from '../../../shared/services/catalog';
import { ServiceTypeSchema } from '../../../shared/services/service';
import { unreadFromTitle } from '../../../shared/services/title-unread';
import { checkRegex } from '../../../shared/services/unread-pattern';
import { checkServiceUrl, decideNavigation } from '../../base/addresses/address-policy';
import { CATALOG, getDefinition, publicCatalog } from './catalog';
import { titleAny, titleBracket, titleCountWord, titlePrefix } from './unread-strategies';

test('every entry is complete and fits together', () => {
  assert.equal(CATALOG.length, 108);
  assert.equal(new Set(CATALOG.map(({ id }) => id)).size, 108);
  assert.deepEqual([...new Set(CATALOG.map(({ category }) => category))], [...CATEGORY_ORDER]);

  for (const entry of CATALOG) {
    const { id, url, allowedHosts, keywords, unread } = entry;
    assert.ok(v.is(ServiceTypeSchema, id) && entry.name, id);
    if (url === '') {
      assert.ok(entry.allowCustomUrl, `${id} needs an address`);
    } else {
      const checked = checkServiceUrl(url);
      assert.equal(checked.ok && checked.url, url, `${id} has its address in normal form`);
      assert.equal(decideNavigation(url, allowedHosts), 'allow', `${id} may show its own start page`);
    }
    assert.match(entry.color, /^#[0-9a-f]{6}$/, id);
    assert.match(entry.icon, /^<svg xmlns="[^"]+" viewBox="0 0 24 24">.+<\/svg>$/, id);
    assert.ok(entry.description.id && entry.description.en && entry.description.id !== entry.description.en, id);
    const normalized = keywords.map((keyword) => keyword.toLowerCase().trim().replace(/\s+/g, ' '));
    assert.deepEqual(keywords, [...new Set(normalized)], `${id} has its keywords in normal form`);
    if (unread.kind === 'title') assert.equal(checkRegex(unread.pattern), null, `${id} reads titles safely`);
  }
});

test('a brand colour that vanishes on a theme is left to whoever shows the icon', () => {
  const fillOf = (type: string) => /fill="([^"]+)"/.exec(getDefinition(type)!.icon)?.[1];
  assert.equal(fillOf('github'), 'currentColor');
  assert.equal(getDefinition('github')!.color, '#181717');
  assert.equal(fillOf('snapchat'), 'currentColor');
  assert.equal(fillOf('telegram'), '#26a5e4');
});

test('the page learns neither hosts nor permissions, and cannot change the catalog', () => {
  const [whatsapp] = publicCatalog();
  for (const field of ['allowedHosts', 'userAgent', 'unread', 'loginDetector', 'permissions']) {
    assert.equal(field in whatsapp!, false, field);
  }
  assert.throws(() => Object.assign(whatsapp!.description, { en: 'changed' }));
  assert.notEqual(publicCatalog()[0], whatsapp);
});

test('title patterns read what the sites write', () => {
  const cases: Array<[typeof titleAny, string, number]> = [
    [titlePrefix, '(3) YouTube', 3],
    [titlePrefix, '• (99+) Inbox', 99],
    [titlePrefix, 'Song (2019)', 0],
    [titleAny, 'Inbox (1.234) - Mail', 1_234],
    [titleAny, 'Chat (3 new)', 0],
    [titleCountWord, '(25 unread) - Mail', 25],
    [titleBracket, 'Element [3] | Room', 3],
    [titleBracket, 'Room | [5]', 0],
  ];
  for (const [strategy, title, unread] of cases) {
    assert.equal(strategy.kind === 'title' && unreadFromTitle(title, strategy), unread, title);
  }
});
