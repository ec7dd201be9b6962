import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { Tooltip } from '../api';
import type { ShellPage } from '../browser/target';
import { createTooltips } from './tooltips';

test('a tooltip that typing has sent away stays away, also with new words, until its control is left', () => {
  let shown: string | null = null;
  const call = (name: string, tooltip?: Tooltip) => {
    shown = name === 'showTooltip' ? tooltip!.title : null;
    return Promise.resolve();
  };
  const { setTooltip, dismiss } = createTooltips({
    shell: { call } as unknown as ShellPage,
    theme: { prefersDark: true },
  });
  const tell = (title: string) => setTooltip({ title } as Tooltip);

  tell('1 unread');
  assert.equal(shown, '1 unread');
  dismiss();
  tell('2 unread');
  assert.equal(shown, null);
  setTooltip(null);
  tell('2 unread');
  assert.equal(shown, '2 unread');
});
