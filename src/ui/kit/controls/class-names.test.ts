import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import { test } from 'vitest';
import { cn } from './class-names';

const cases: Array<[classes: string, left: string]> = [
  ['text-muted text-ellipsis', 'text-muted text-ellipsis'],
  ['text-caption text-muted text-danger', 'text-caption text-danger'], // a size and a colour
  ['border border-line border-dashed border-accent', 'border border-dashed border-accent'],
  ['hover:bg-hover bg-surface bg-canvas', 'hover:bg-hover bg-canvas'],
  ['[[role=dialog]~&]:z-50 z-40 [[role=dialog]~&]:z-54', 'z-40 [[role=dialog]~&]:z-54'],
  ['service-own shrink-0 flex-1', 'service-own flex-1'],
];
for (const [classes, left] of cases) test(classes, () => assert.equal(cn(classes), left));

test('knows every name of the theme', () => {
  const read = (name: string) => readFileSync(new URL(`../../logic/theme/${name}.css`, import.meta.url), 'utf8');
  const theme = read('tokens') + read('motion');
  const rivals = {
    text: 'text-[9px]',
    shadow: 'shadow-none',
    spacing: 'h-1',
    radius: 'rounded-none',
    ease: 'ease-linear',
    animate: 'animate-none',
  };
  for (const [family, rival] of Object.entries(rivals)) {
    const names = [...theme.matchAll(new RegExp(`--${family}-(\\w+(?:-\\w+)*):`, 'g'))].map((found) => found[1]);
    assert.notEqual(names.length, 0, family);
    for (const name of names) {
      const own = `${rival.split('-')[0]}-${name}`;
      assert.equal(cn(rival, own), own);
    }
  }
});
