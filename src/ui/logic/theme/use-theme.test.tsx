// @vitest-environment happy-dom
import assert from 'node:assert/strict';
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { test } from 'vitest';
import { useAppStore } from '../../state/store/app-store';
import { useTheme } from './use-theme';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

function Themed() {
  useTheme();
  return null;
}

let beginFade: (() => void) | null = null;
const startViewTransition = (paint: () => void) => {
  beginFade = paint;
  return { finished: Promise.resolve() };
};
Object.assign(document, { startViewTransition });
const choose = (theme: 'dark' | 'light') =>
  act(async () => useAppStore.setState(({ settings }) => ({ phase: 'ready', settings: { ...settings, theme } })));

test('a theme that is taken back before its fade begins does not stay', async () => {
  const root = createRoot(document.body);
  await act(async () => root.render(<Themed />));
  await choose('dark');
  beginFade?.();
  await choose('light');
  await choose('dark');
  beginFade?.();
  assert.equal(document.documentElement.dataset['theme'], 'dark');
  await act(async () => root.unmount());
});

test('with light effects the new theme is there at once', async () => {
  document.documentElement.dataset['effects'] = 'lite';
  const root = createRoot(document.body);
  await act(async () => root.render(<Themed />));
  for (const theme of ['dark', 'light'] as const) {
    await choose(theme);
    assert.equal(document.documentElement.dataset['theme'], theme);
  }
  await act(async () => root.unmount());
});
