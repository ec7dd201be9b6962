import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { ActivityEntry } from '../../../shared/assistant/activity-entry';
import { effectiveNetworkProfileId } from '../../../shared/services/service-options';
import { translatorFor } from '../../texts/dictionaries';
import { activityErrorText, activityTypeLabel, countActivityToday } from './activity-labels';
import { uniqueName } from './names';
import { isAdblockOn } from './service-network';
import { titleBarInsets } from './title-bar-insets';
import { isWorkspaceIconName, shouldCollapseWorkspaceRail, suggestWorkspaceColor } from './workspace-look';

const texts = translatorFor('id');

test('codes that the dictionary does not know show themselves', () => {
  const errors = ['failed', 'consent_required', 'from_the_future', 'constructor', null];
  assert.deepEqual(
    errors.map((code) => activityErrorText(texts, code)),
    ['Gagal dijalankan', 'Risiko WhatsApp belum disetujui di PC ini', 'from_the_future', 'constructor', null],
  );
  assert.equal(activityTypeLabel(texts, 'service.reload'), 'Muat ulang layanan');
  assert.equal(activityTypeLabel(texts, 'service.dance'), 'service.dance');
});

test('today begins at local midnight', () => {
  const received = (...time: [number, number, number]) =>
    ({ receivedAt: new Date(2026, 4, ...time).toISOString() }) as ActivityEntry;
  const entries = [received(20, 0, 0), received(19, 23, 59)];
  assert.equal(countActivityToday(entries, new Date(2026, 4, 20, 12).getTime()), 1);
});

test('a taken name gets the first free number', () => {
  assert.equal(uniqueName('WhatsApp', ['whatsapp ', 'WhatsApp 2']), 'WhatsApp 3');
  assert.equal(uniqueName('Telegram', ['WhatsApp']), 'Telegram');
});

test('new workspaces take a free colour, then go round', () => {
  assert.equal(suggestWorkspaceColor([{ color: '#6366F1' }]), '#10b981');
  const all = ['#6366f1', '#10b981', '#f59e0b', '#ec4899', '#06b6d4', '#8b5cf6', '#ef4444', '#84cc16', '#0ea5e9'];
  const twelve = [...all, '#f97316', '#6366f1', '#6366f1'].map((color) => ({ color }));
  assert.equal(suggestWorkspaceColor(twelve), '#f59e0b');
});

test('an icon is a name in lower case with single hyphens, or an emoji', () => {
  const icons = ['message-circle', 'gamepad-2', 'Home', '-home', 'a--b', '🏠'];
  assert.deepEqual(icons.filter(isWorkspaceIconName), ['message-circle', 'gamepad-2']);
});

test('the workspace rail gives way before the services do', () => {
  assert.equal(shouldCollapseWorkspaceRail(800, 3), false);
  assert.equal(shouldCollapseWorkspaceRail(700, 3), true);
});

test('a service without a choice of its own follows the settings', () => {
  const settings = { network: { defaultProfileId: 'net-1' }, privacy: { adblock: true } } as Parameters<
    typeof isAdblockOn
  >[1] &
    Parameters<typeof effectiveNetworkProfileId>[1];
  assert.equal(effectiveNetworkProfileId({ networkProfileId: null }, settings), 'net-1');
  assert.equal(effectiveNetworkProfileId({ networkProfileId: 'net-2' }, settings), 'net-2');
  assert.equal(isAdblockOn({ adblock: 'default' }, settings), true);
  assert.equal(isAdblockOn({ adblock: 'off' }, settings), false);
});

test('the title bar keeps clear of the window buttons', () => {
  assert.deepEqual(titleBarInsets('win32', 1_000, null), { left: 12, right: 140 });
  assert.deepEqual(titleBarInsets('darwin', 1_000, null), { left: 80, right: 12 });
  assert.deepEqual(titleBarInsets('win32', 1_138, { x: 0, width: 1_000 }), {
    left: 12,
    right: 138,
  });
});
