import assert from 'node:assert/strict';
import { test } from 'vitest';
import { cn } from './class-names';

const cases: Array<[classes: string, left: string]> = [
  ['h-4 w-full h-5', 'w-full h-5'],
  ['size-4 h-5', 'size-4 h-5'], // the width stays
  ['px-3 pr-16 pl-8', 'pr-16 pl-8'],
  ['p-3 pr-16', 'p-3 pr-16'],
  ['text-caption text-muted text-danger', 'text-caption text-danger'], // a size and a colour
  ['border border-line border-dashed border-accent', 'border border-dashed border-accent'],
  ['border-line border-b', 'border-line border-b'],
  ['hover:bg-hover bg-surface bg-canvas', 'hover:bg-hover bg-canvas'],
  ['[[role=dialog]~&]:z-50 z-40 [[role=dialog]~&]:z-54', 'z-40 [[role=dialog]~&]:z-54'],
  ['data-[state=open]:w-[calc(100%-1px)] data-[state=open]:w-5', 'data-[state=open]:w-5'],
  ['service-own shrink-0 flex-1', 'service-own flex-1'],
];
for (const [classes, left] of cases) test(classes, () => assert.equal(cn(classes), left));
