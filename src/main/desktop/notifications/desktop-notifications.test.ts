// From a service's page to a real notification program and back.
import assert from 'node:assert/strict';
import { execFile } from 'node:child_process';
import { EventEmitter } from 'node:events';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { test } from 'vitest';
import { createNotifications } from '../../../host/desktop/notifications';
import { hasProgram, startPrivateDesktop, until } from '../../../testing/desk/private-desktop';
import { createManualTimers } from '../../../testing/fixtures/manual-timers';
import { testService } from '../../../testing/fixtures/test-views';
import { createMemoryHost } from '../../../testing/memory-host/memory-host';
import '../../core/wiring/application-parts'; // the test would wait for it to be read
import { runApplication } from '../../core/wiring/run-application';

const chat = testService('telegram-00000a', { type: 'telegram', name: 'Chat', url: 'https://web.telegram.org/k/' });
const silent = testService('whatsapp-00000b', { type: 'whatsapp', muted: true, url: 'https://web.whatsapp.com/' });

async function startWithDunst() {
  const desktop = await startPrivateDesktop();
  await desktop.startScreen();
  desktop.start('dunst', ['-conf', '/dev/null']);
  const bus = await desktop.connect();
  await until(() => bus.hasService('org.freedesktop.Notifications'), 'dunst');
  const onError = (error: unknown) => desktop.errors.push(error);
  const { notifications } = createNotifications({ bus, appName: 'Halvana', desktopEntry: 'halvana', onError });

  const userData = desktop.folder;
  writeFileSync(join(userData, 'services.json'), JSON.stringify({ version: 1, services: [chat, silent] }));
  writeFileSync(join(userData, 'settings.json'), JSON.stringify({ language: 'en' }));
  const host = { ...createMemoryHost({ userData }), notifications };
  const timers = createManualTimers();
  const signals = new EventEmitter();
  await runApplication({ host, environment: { HV_E2E: '1' }, signals, timers });
  const window = host.app.windows().find(({ kind }) => kind === 'main')!;
  host.drive.window(window).readyToShow();
  await timers.advanceAsync(10_000); // all services are awake

  const control = async (...words: string[]) =>
    (await promisify(execFile)('dunstctl', words, { env: desktop.environment })).stdout.trim();
  return {
    desktop,
    window,
    control,
    signals,
    async settle() {
      signals.emit('SIGTERM');
      for (let n = 0; n < 10 && host.drive.exitStatus === null; n++) await timers.advanceAsync(500);
      await desktop.stop();
    },
    page(id: string) {
      const page = host.app.pages().find(({ session }) => session.partition === `persist:svc-${id}`);
      return host.drive.page(page!);
    },
  };
}

test.skipIf(!hasProgram('dunst') || !hasProgram('Xvfb'))('a click on a notification opens the chat', async () => {
  const { window, control, page, settle } = await startWithDunst();
  try {
    window.hide();
    page(silent.id).message('svc:notification', { id: 'n1', title: 'Budi', body: 'not now' });
    page(chat.id).message('svc:notification', { id: 'n2', title: 'Ana', body: 'see you' });
    await until(async () => (await control('count', 'displayed')) === '1', 'the notification');
    await control('action', '0');
    await until(() => window.isVisible, 'the window');
    const clicks = page(chat.id).received.filter(({ name }) => name === 'svc:notification-click');
    assert.deepEqual(
      clicks.map(({ payload }) => payload),
      [{ id: 'n2' }],
    );

    await control('close-all');
    const { data } = JSON.parse(await control('history')) as { data: Array<Array<Record<string, { data: string }>>> };
    assert.deepEqual(
      data[0]!.map(({ summary, body }) => `${summary?.data}: ${body?.data}`),
      ['Ana: see you'],
    );
  } finally {
    await settle();
  }
});
