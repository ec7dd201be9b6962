/*
 * Follows service facts through to the picture or letter that is drawn. Each case overrides a few
 * facts of a dark-themed service without an icon, and `drawn` turns the result into readable text.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { resolveServiceIconLook } from './service-icon-look';

const svg = '<svg viewBox="0 0 24 24"><path d="M0 0"/></svg>';
const base = { type: 'notes', name: 'Notes', theme: 'dark' as const };

function drawn(facts: Partial<Parameters<typeof resolveServiceIconLook>[0]>): string {
  const look = resolveServiceIconLook({ ...base, ...facts });
  return look.kind === 'letter' ? `letter ${look.letter}` : decodeURIComponent(look.src);
}

test('a brand colour that cannot be seen on the theme gives way', () => {
  const entry = { icon: svg, color: '#101010' };
  // #101010 is too close to the dark surface for a contrast of 2, so the theme's foreground fills
  // the icon; the missing namespace is added as well.
  assert.match(drawn({ entry }), /<svg xmlns="[^"]+" fill="#f2f2f7" viewBox/);
  assert.match(drawn({ entry, theme: 'light' }), /fill="#101010"/);
  assert.match(drawn({ entry: { icon: svg, color: 'red"><script>' } }), /fill="#f2f2f7"/);
});

test('a drawing with colours of its own keeps them, but for its ink', () => {
  const icon = '<svg xmlns="x"><path fill="#ff0000"/><path fill="currentColor"/></svg>';
  // The red fill counts as paint of its own, so #00ff00 is not put on the root; only currentColor
  // is replaced.
  assert.equal(
    drawn({ entry: { icon, color: '#00ff00' } }),
    'data:image/svg+xml;utf8,<svg xmlns="x"><path fill="#ff0000"/><path fill="#f2f2f7"/></svg>',
  );
});

test("only pictures that are safe to show take the icon's place, and a letter is always there", () => {
  const png = 'data:image/png;base64,AAAA';
  assert.equal(drawn({ icon: png }), png);
  assert.equal(drawn({ icon: 'data:text/html;base64,AAAA' }), 'letter N');
  // Trimming comes before the first character is taken, and destructuring goes by code points,
  // which keeps the emoji whole.
  assert.deepEqual(
    [drawn({ name: '  toko' }), drawn({ name: '' }), drawn({ name: '😀 Chat' })],
    ['letter T', 'letter ?', 'letter 😀'],
  );
});
