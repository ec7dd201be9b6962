import assert from 'node:assert/strict';
import { test } from 'vitest';
import { effectiveUnreadStrategy, unreadFromTitle } from './title-unread';

test('reads the count of a title', () => {
  const cases: Array<[title: string, pattern: string, flags: string | undefined, unread: number]> = [
    ['(3) Inbox', '\\((\\d+)\\)', undefined, 3],
    ['1,5 new', '[\\d,]+', undefined, 15],
    ['12 345 new', '([\\d ]+)', undefined, 12_345],
    ['Inbox: 7', '(?:(mail)|inbox): (\\d+)', 'gimsuy', 7], // g and y would make a match depend on the last one
    ['2000000 new', '\\d+', undefined, 1_000_000],
    ['no digits', '(no)', undefined, 0],
    [`${'-'.repeat(128)}5`, '\\d', undefined, 0],
    ['(3) aaaaaaaaaaaaaaaaaaaaaaaaaaaaaa!', '(\\d)|(a+)+$', undefined, 0],
    ['5', `\\d${'.?'.repeat(128)}`, undefined, 0],
    ['5', '\\d\\-', 'u', 0], // the flag makes this pattern invalid
  ];
  for (const [title, pattern, flags, unread] of cases) {
    assert.equal(unreadFromTitle(title, { kind: 'title', pattern, flags }), unread, `${pattern} in ${title}`);
  }
});

test('only a custom service reads with a pattern of its own, and only with a safe one', () => {
  const catalogStrategy = { kind: 'none' } as const;
  const patternOf = (type: string, customUnreadRegex: string | null) => {
    const strategy = effectiveUnreadStrategy({ type, customUnreadRegex }, catalogStrategy);
    return strategy.kind === 'title' ? strategy.pattern : null;
  };
  assert.equal(patternOf('custom', '(\\d+) new'), '(\\d+) new');
  assert.equal(patternOf('custom', '(a+)+'), null);
  assert.equal(patternOf('custom', null), null);
  assert.equal(patternOf('gmail', '(\\d+) new'), null);
});
