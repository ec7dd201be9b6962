import { expect, test } from 'vitest';
import { decideKeyboardOwner, type KeyboardFacts } from './keyboard-owner';

type Name = 'popup' | 'service';
const on = (page: Name, isHung = false) => ({ page, isHung });
const calm: KeyboardFacts<Name> = { isCovered: false, pages: [on('service')], chosen: null, hasWindowCursor: false };

const cases: Array<[string, Partial<KeyboardFacts<Name>>, Name | 'window']> = [
  ['a service that has just been opened', {}, 'service'],
  ['a dialog over a service that somebody types in', { isCovered: true, chosen: 'service' }, 'window'],
  ['the find bar', { chosen: 'window', hasWindowCursor: true }, 'window'],
  ['the find bar, after a click into the service', { chosen: 'service', hasWindowCursor: true }, 'service'],
  ['a button beside the service that was clicked', { chosen: 'window' }, 'service'],
  ['a popup over its service', { pages: [on('popup'), on('service')] }, 'popup'],
  [
    'the service beside its popup, after a click',
    { pages: [on('popup'), on('service')], chosen: 'service' },
    'service',
  ],
  ['the service left over from a closed popup', { chosen: 'popup' }, 'service'],
  ['a service that hangs', { pages: [on('service', true)], chosen: 'service' }, 'window'],
  ['the home screen', { pages: [] }, 'window'],
];
for (const [name, facts, owner] of cases) {
  test(`${name}: keys go to the ${owner}`, () => expect(decideKeyboardOwner({ ...calm, ...facts })).toBe(owner));
}
