// @vitest-environment happy-dom
import { act } from 'react';
import { expect, test } from 'vitest';
import { showScreen } from '../../../testing/fixtures/shown-screen';
import { useHvChatShellStore } from '../../state/chat/hv-chat-shell-store';
import { useAppStore } from '../../state/store/app-store';
import { taskbarBadgeText } from './taskbar-badge';
import { TaskbarBadgeSync } from './taskbar-badge-sync';

test('the number has at most three characters, and the smaller ones the more there are', () => {
  const shown = [0, Number.NaN, 5.9, 42, 100].map(taskbarBadgeText);
  expect(shown.map((label) => label && [label.text, label.fontSizePx])).toEqual([
    null,
    null,
    ['5', 22],
    ['42', 18],
    ['99+', 13],
  ]);
});

test('only Windows is told the number, also when it falls back to nothing', async () => {
  const { notices } = await showScreen(TaskbarBadgeSync);
  const change = (platform: 'linux' | 'win32', unread: number) =>
    act(async () => {
      useAppStore.setState(({ appInfo }) => ({ phase: 'ready', appInfo: { ...appInfo, platform } }));
      useHvChatShellStore.setState({ unread });
    });
  await change('linux', 3);
  expect(notices).toEqual([]);
  await change('win32', 3_000_000);
  await change('win32', 0);
  expect(notices.map(([channel, , count]) => [channel, count])).toEqual([
    ['badge:overlay', 1_000_000],
    ['badge:overlay', 0],
  ]);
});
