// @vitest-environment happy-dom
import { act, type ComponentType } from 'react';
import { expect, test } from 'vitest';
import { hasButton, press, screenText, showScreen } from '../../../../testing/fixtures/shown-screen';
import {
  EVERY_TEAM_STATE,
  sampleChannel,
  sampleMember,
  sampleTeam,
  sampleTeamStatus,
} from '../../../../testing/played-core/team-samples';
import { newestToast, useToastStore } from '../../../logic/toasts/toast-queue';
import { teamStatusResource } from '../../../state/live-resources/team-status';
import type { TeamPanel, TeamStatus } from '../../../state/live-resources/team-status-record';
import { TeamPanelBar } from './panel/panel-bar';
import { TeamSettingsPage } from './settings/team-settings-page';
import { TeamSidebarSections } from './sidebar/sections';
import { TeamWelcome } from './welcome';

const setStatus = (status: TeamStatus) => act(async () => teamStatusResource.set(status));
const lastToast = () => newestToast(useToastStore.getState());
async function show(Screen: ComponentType, status: TeamStatus) {
  await setStatus(status);
  return showScreen(Screen);
}
const all = <Found extends HTMLElement>(selector: string) => [...document.querySelectorAll<Found>(selector)];
const labels = (selector: string) => all(selector).map((element) => element.getAttribute('aria-label'));

test('every tile and every note says what it stands for', async () => {
  await show(TeamSidebarSections, EVERY_TEAM_STATE);
  expect(labels('[data-team-item]')).toEqual([
    'Pesanan, Toko Sari, on Meja Toko, 120 unread',
    'Telegram, Toko Sari, on Laptop, Ready to open',
    'pc_offline, Toko Sari, on Meja Toko, Owner’s PC is offline',
    'pc_update, Toko Sari, on Meja Toko, Owner’s PC needs Halvana 0.5.0',
    'pc_team_off, Toko Sari, on Meja Toko, Team access is turned off on the owner’s PC',
    'pc_web_off, Toko Sari, on Meja Toko, Owner’s PC is locked (Privacy Screen) or web control is off',
    'pc_local_off, Toko Sari, on Meja Toko, This service’s permission is off on the owner’s PC',
    'team_suspended, Toko Sari, on Meja Toko, Team suspended',
    'unavailable, Toko Sari, on Meja Toko, Team access is temporarily unavailable',
    'PC Lama, Toko Sari, Team access is turned off on the owner’s PC',
  ]);
  expect(labels('[data-testid=team-note]')).toEqual([
    'Connecting…',
    'Reconnecting…',
    'No channels have been shared with you yet.',
    'Team Access is turned off',
    'Your access to this team is suspended',
    'This team requires 2FA for your role. Set up 2FA',
    'Your access to this team is suspended',
    'Update Halvana to use this team',
    'Couldn’t load. Reload',
  ]);
});

test('the arrow keys go through the tiles, and only what can be opened opens', async () => {
  const items = [sampleChannel('one'), sampleChannel('two', { status: 'pc_offline' }), sampleChannel('three')];
  const core = await show(TeamSidebarSections, sampleTeamStatus({ memberOf: [sampleTeam('Toko', { items })] }));
  const tiles = all('[data-team-item]');
  const pressKey = (key: string) =>
    act(async () => document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true })));
  const focused = () => tiles.indexOf(document.activeElement as HTMLElement);
  await act(async () => tiles[0]!.focus());
  const places = [];
  for (const key of ['ArrowDown', 'End', 'ArrowDown', 'ArrowUp', 'Home']) {
    await pressKey(key);
    places.push(focused());
  }
  expect(places).toEqual([1, 2, 2, 1, 0]);
  expect(tiles.map(({ tabIndex }) => tabIndex)).toEqual([0, -1, -1]);

  await press(/^two,/);
  expect(core.waiting()).not.toContain('team:open');
  await press(/^three,/);
  const opening = core.request('team:open');
  const channel = { teamId: 'Toko', deviceId: 'desk', account: 'three' };
  expect(opening.args).toEqual([{ ...channel, view: 'inbox', resumes: true }]);
  await act(() => opening.fail('No longer shared'));
  expect(lastToast()).toMatchObject({ title: 'The team couldn’t be opened', description: 'No longer shared' });
});

test('the bar offers the other view of the channel, if it is allowed', async () => {
  const status = sampleTeamStatus({ memberOf: [sampleTeam('Toko', { items: [sampleChannel('Pesanan')] })] });
  const panel: TeamPanel = { teamId: 'Toko', view: 'inbox', state: 'ready', deviceId: 'desk', account: 'Pesanan' };
  let shown = panel;
  const { leave } = await show(() => <TeamPanelBar panel={shown} />, status);
  expect(document.querySelector('h1')?.textContent).toBe('Toko · Pesanan · Meja Toko');
  expect([hasButton('Live View'), hasButton('Inbox')]).toEqual([true, false]);
  await leave();
  shown = { ...panel, view: 'home', deviceId: null, account: null };
  await show(() => <TeamPanelBar panel={shown} />, status);
  expect(document.querySelector('h1')?.textContent).toBe('Toko · Team dashboard');
  expect([hasButton('Live View'), hasButton('Inbox')]).toEqual([false, false]);
});

test('the greeting opens only a team that is open', async () => {
  await show(() => <TeamWelcome onAddOwn={() => {}} />, EVERY_TEAM_STATE);
  expect(screenText()).toContain('Admin · 2 channels you can open');
  expect([hasButton('Open the Toko Sari dashboard'), hasButton('Open the suspended dashboard')]).toEqual([true, false]);
});

async function fill(values: Record<string, string>) {
  for (const [name, value] of Object.entries(values)) {
    const field = document.querySelector(`input[name=${name}]`)!;
    Reflect.set(HTMLInputElement.prototype, 'value', value, field);
    await act(async () => field.dispatchEvent(new Event('input', { bubbles: true })));
  }
  await act(async () => document.querySelector('form')!.requestSubmit());
}

test('the owner gives a member a PIN, and hears why not', async () => {
  const status = sampleTeamStatus({}, { members: [sampleMember('Budi')] });
  const core = await show(TeamSettingsPage, status);
  await press('Set PIN');
  await fill({ next: '111111', repeated: '1' });
  expect(screenText()).toContain('too easy to guess');
  await fill({ next: '482916', repeated: '482917', owner: '20481' });
  expect(screenText()).toContain('The PINs don’t match.');
  await fill({ repeated: '482916' });
  expect(screenText()).toContain('Enter your Live View PIN.');
  await fill({ owner: '204816x' });
  const first = core.request('team:setMemberPin');
  expect(first.args).toEqual(['Budi', '482916', '204816']);
  await act(() => first.answer({ ok: false, reason: 'throttled', retryAt: null }));
  expect(screenText()).toContain('Too many attempts. Try again shortly.');
  await fill({});
  await act(() => core.request('team:setMemberPin').answer({ ok: true }));
  expect(lastToast()?.title).toBe('Budi’s Live View PIN saved');
});

test('the team page says what stands in the way, and shows a lock only while it lasts', async () => {
  const locked = (time: string) => sampleMember(`until ${time}`, { pin: 'locked', pinLockedUntil: time });
  const members = [locked('2001-01-01T10:00:00.000Z'), locked('2099-01-01T10:00:00.000Z')];
  await show(TeamSettingsPage, sampleTeamStatus({}, { members, hubSupported: null, serverEnabled: false }));
  for (const text of [
    'isn’t connected to the server yet',
    'Team Access is off for your account',
    'PIN set',
    'Locked until',
  ])
    expect(screenText()).toContain(text);
  await setStatus(sampleTeamStatus());
  expect(screenText()).not.toContain('connected to the server');
  expect(screenText()).toContain('No team members yet.');
});
