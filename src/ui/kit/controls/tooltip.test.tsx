// @vitest-environment happy-dom
import { act } from 'react';
import { expect, test } from 'vitest';
import { showScreen } from '../../../testing/fixtures/shown-screen';
import { Tooltip } from './tooltip';

// In the first case the name already holds the whole content, so no description is left. In the
// second, '6 unread' is part of the name and drops out, and 'Muted' remains.
test.each([
  ['Downloads', 'Downloads', null],
  ['Mail, 6 unread', { title: 'Mail', lines: ['6 unread', 'Muted'] }, 'Muted'],
])('a screen reader hears the tooltip of “%s” once: only what its name does not say', async (name, content, heard) => {
  await showScreen(() => (
    <Tooltip content={content}>
      <button type="button" aria-label={name} />
    </Tooltip>
  ));
  const button = document.querySelector('button')!;
  expect(button.getAttribute('aria-description')).toBe(heard);
  // Focus opens the tooltip at once, without the wait of a pointer, so the second check sees the
  // opened state.
  await act(async () => button.focus());
  expect(button.getAttribute('aria-description')).toBe(heard); // a change would be read as well
});
