import assert from 'node:assert/strict';
import { test } from 'vitest';
import { checkRegex, type RegexProblemCode } from './unread-pattern';

test('refuses every pattern that could hold up the application', () => {
  const cases: Array<[string, RegexProblemCode | undefined]> = [
    ['(\\d+) new', undefined],
    ['(a|b)+', undefined],
    ['(?:x|y)*', undefined],
    ['(ab|cd)?', undefined],
    ['(a{2})+', undefined],
    ['(?<count>\\d+)', undefined],
    ['[(a+)+]', undefined],
    ['\\(a+\\)+', undefined],
    ['a{', undefined],
    ['a?b?c?d?e?f?g?h?i?j?', undefined],
    ['a?b?c?d?e?f?g?h?i?j?k?', 'too_many_paths'],
    ['(a+)+', 'nested_quantifier'],
    ['((a*)b)*', 'nested_quantifier'],
    ['(a{1,3}){2}', 'nested_quantifier'],
    ['(a|aa)+', 'repeated_alternation'],
    ['(a|A)+', 'repeated_alternation'],
    ['((a|ab)c)*', 'repeated_alternation'],
    ['a*b*c*', 'long_quantifiers'],
    ['x{1,40}y+z*', 'long_quantifiers'],
    ['x{0,200}y+z*', 'long_quantifiers'],
    ['x{200,400}y+z*', undefined], // counts above the matched length are one choice
    ['(a)\\1', 'backreference'],
    ['(?<n>a)\\k<n>', 'backreference'],
    ['(?=a)', 'lookaround'],
    ['(?<!a)b', 'lookaround'],
    ['(', 'syntax'],
    ['a'.repeat(256), undefined],
    ['('.repeat(257), 'too_long'],
  ];
  for (const [pattern, problem] of cases) assert.equal(checkRegex(pattern)?.code, problem, pattern);
});
