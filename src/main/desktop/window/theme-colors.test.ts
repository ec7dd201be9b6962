import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'vitest';
import type { AccentColors } from '../../../host/api';
import { ACCENTS } from '../../../shared/app/accents';
import { DEFAULT_SETTINGS } from '../../../shared/app/settings';
import { applyLook } from './theme-colors';

test("menus and message boxes have the accents of the window's page", () => {
  const tokens = readFileSync(join(import.meta.dirname, '../../../ui/logic/theme/tokens.css'), 'utf8');
  for (const accent of ACCENTS) {
    const block = tokens.split(`[data-accent="${accent}"]`)[1]!.split('}')[0]!;
    const [, fill, onLight, onDark] = /-fill: (.+);\s+--accent-text: light-dark\((.+), (.+)\)/.exec(block)!;
    let told: AccentColors | null = null;
    const theme = {
      source: 'system' as const,
      setSource() {},
      setAccent: (colors: AccentColors) => void (told = colors),
    };
    applyLook({ theme: 'system', appearance: { ...DEFAULT_SETTINGS.appearance, accent } }, theme);
    assert.deepEqual(told, { fill, onLight, onDark });
  }
});
