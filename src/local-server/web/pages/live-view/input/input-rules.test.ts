import { expect, test } from 'vitest';
import { parseViewerMessage } from '../../../../../shared/sharing/live-view-viewer-message';
import { decideKey, type Key, pastingOf, resolvePoint, typingOf } from './input-rules';

test('a point is a fraction of the picture, not of the bars around it', () => {
  const box = { left: 100, top: 50, width: 1_000, height: 400 };
  const picture = { width: 800, height: 800 };
  expect(resolvePoint(500, 350, box, picture)).toEqual({ x: 0.25, y: 0.75, isInside: true });
  expect(resolvePoint(200, 350, box, picture)).toEqual({ x: 0, y: 0.75, isInside: false });
  expect(resolvePoint(500, 350, box, { width: 0, height: 0 })).toBeNull();
});

test.each<[string, Partial<Key>, unknown]>([
  ['a letter is left to become text', { key: 'a' }, null],
  ['Ctrl+V is left to become a paste', { key: 'v', ctrlKey: true }, null],
  ['AltGr writes a sign', { key: 'ą', code: 'KeyA', ctrlKey: true, altKey: true }, null],
  ['a shortcut in another alphabet', { key: 'с', code: 'KeyC', ctrlKey: true }, 'copy'],
  ['the letter counts, not its place', { key: 'Z', code: 'KeyY', metaKey: true, shiftKey: true }, 'redo'],
  ['Tab goes over there', { key: 'Tab' }, 'press'],
  ['Shift+Esc is the way out', { key: 'Escape', shiftKey: true }, 'leave'],
])('%s', (_name, key, verdict) => {
  const plain = { key: '', code: '', shiftKey: false, ctrlKey: false, altKey: false, metaKey: false };
  expect(decideKey({ ...plain, ...key })).toBe(verdict);
});

test.each(['😀', '\u0001'])('a long text of %j arrives whole, in messages that the computer takes', (sign) => {
  const text = `.${sign.repeat(19_999)}`;
  for (const messages of [typingOf(text), pastingOf(text)!]) {
    expect(messages.every((message) => parseViewerMessage('input', JSON.stringify(message)).ok)).toBe(true);
    expect(messages.map((message) => 's' in message && message.s).join('')).toBe(text);
  }
  expect(pastingOf(text + sign)).toBeNull();
});
