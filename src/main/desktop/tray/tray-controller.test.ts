import assert from 'node:assert/strict';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { test } from 'vitest';
import type { Image } from '../../../host/api';
import { applySettingsPatch, DEFAULT_SETTINGS, type SettingsPatch } from '../../../shared/app/settings';
import { createManualTimers } from '../../../testing/fixtures/manual-timers';
import { createMemoryHost } from '../../../testing/memory-host/memory-host';
import { createMemoryImage } from '../../../testing/memory-host/memory-images';
import { nullLogger } from '../../base/logging/logger';
import { createTrayController } from './tray-controller';

async function setup({ hasPanel = true } = {}) {
  const host = createMemoryHost();
  const timers = createManualTimers();
  const facts = { isLocked: false, canLock: true, isPaired: true, hasPanel };
  const done: string[] = [];
  const hear = (what: string) => () => void done.push(what);
  const images = new Map<boolean, Image>([true, false].map((isUnread) => [isUnread, createMemoryImage([])]));
  let shown: Image | undefined;
  let settings = DEFAULT_SETTINGS;
  const tray = createTrayController({
    host: {
      ...host,
      createTray(image) {
        if (!facts.hasPanel) throw new Error('no tray');
        shown = image;
        return {
          ...host.createTray(image),
          setImage: (next) => void (shown = next),
          get isInPanel() {
            return facts.hasPanel;
          },
        };
      },
    },
    icon: async (isUnread) => images.get(isUnread)!,
    settings: {
      get: () => settings,
      update: (patch) => (settings = applySettingsPatch(settings, patch as SettingsPatch)),
    },
    lang: () => 'en',
    timers,
    log: nullLogger,
    isLocked: () => facts.isLocked,
    canLock: () => facts.canLock,
    isPaired: () => facts.isPaired,
    onToggleWindow: hear('toggle'),
    onShowWindow: hear('show'),
    onLockNow: hear('lock'),
    onOpenActivity: hear('activity'),
    onQuit: hear('quit'),
    onMissing: hear('missing'),
  });
  tray.start();
  await nextTurn();
  const entries = () => host.drive.tray?.entries ?? [];
  return {
    host,
    tray,
    timers,
    facts,
    done,
    settings: () => settings,
    hasDot: () => shown === images.get(true),
    menu: () => entries().map((entry) => (entry.type === 'separator' ? '-' : entry.label)),
    choose(label: string) {
      for (const entry of entries()) if (entry.type !== 'separator' && entry.label === label) entry.run?.();
    },
  };
}

const USUAL = ['Lock now', '-', 'Do not disturb', 'AI control', 'AI activity…', '-', 'Quit'];

test('tells what is unread and what others see, and nothing of it behind the privacy screen', async () => {
  const { host, tray, menu, hasDot, choose, done } = await setup();
  tray.setUnread(12);
  tray.setLiveView(true);
  tray.setScreenShare({ shares: [{ shareId: '1', serviceName: 'Work' }], onStop: (id) => done.push(`stop ${id}`) });
  await nextTurn();
  assert.equal(host.drive.tray?.tooltip, '● Sharing screen · ● Live View active · Halvana — 12 unread');
  assert.deepEqual(menu(), ['Stop screen sharing (Work)', '-', 'Show Halvana', ...USUAL]);
  assert.equal(hasDot(), true);
  choose('Stop screen sharing (Work)');

  tray.setPrivacy({ available: true, active: true, onToggle: () => done.push('privacy') });
  await nextTurn();
  assert.equal(host.drive.tray?.tooltip, 'Crypto Markets');
  assert.deepEqual(menu(), ['Show', 'Leave Privacy Screen', '-', 'Quit']);
  assert.equal(hasDot(), false);
  choose('Leave Privacy Screen');
  assert.deepEqual(done, ['stop 1', 'privacy']);
});

test('a locked application names no service and changes no setting', async () => {
  const { tray, facts, menu, choose, settings } = await setup();
  tray.setPrivacy({ available: true, active: false, onToggle() {} });
  const shares = ['1', '2'].map((shareId) => ({ shareId, serviceName: `Service ${shareId}` }));
  tray.setScreenShare({ shares, onStop() {} });
  assert.equal(menu()[2], 'Stop all screen sharing (2)');
  choose('Do not disturb');
  assert.equal(settings().doNotDisturb.enabled, true);

  facts.isLocked = true; // while the menu is still open
  choose('Do not disturb');
  assert.equal(settings().doNotDisturb.enabled, true);
  tray.refreshMenu();
  const locked = ['Stop screen sharing', '-', 'Halvana is locked', 'Show Halvana', 'Privacy Screen', '-', 'Quit'];
  assert.deepEqual(menu(), locked);
});

test('leaves out what is not set up', async () => {
  const { tray, facts, menu } = await setup();
  Object.assign(facts, { canLock: false, isPaired: false });
  tray.refreshMenu();
  assert.deepEqual(menu(), ['Show Halvana', '-', 'Do not disturb', '-', 'Quit']);
});

test('waits for a panel that comes up late, with the news of then', async () => {
  const { host, tray, facts, timers, done } = await setup({ hasPanel: false });
  assert.equal(tray.exists(), false);
  tray.setUnread(2);
  facts.hasPanel = true;
  await timers.advanceAsync(3_000);
  assert.deepEqual([tray.exists(), host.drive.tray?.tooltip], [true, 'Halvana — 2 unread']);
  assert.deepEqual(done, []);
  facts.hasPanel = false; // it has ended
  assert.equal(tray.exists(), false);
  facts.hasPanel = true;
  tray.destroy();
  assert.deepEqual([tray.exists(), host.drive.tray], [false, null]);
});

test('says that there is no panel when it has waited long enough', async () => {
  const { timers, done } = await setup({ hasPanel: false });
  await timers.advanceAsync(72_000);
  assert.deepEqual(done, []);
  await timers.advanceAsync(1_000);
  assert.deepEqual(done, ['missing']);
});
