// The whole application on a desktop in memory: what happens anywhere in it reaches the page of the main window.
import assert from 'node:assert/strict';
import { EventEmitter } from 'node:events';
import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, test } from 'vitest';
import type { Page, Window } from '../../../host/api';
import type { EventChannel, InvokeChannel } from '../../../shared/bridge/ui-messages';
import type { ServiceInstance } from '../../../shared/services/service';
import { createManualTimers } from '../../../testing/fixtures/manual-timers';
import { createMemoryHost } from '../../../testing/memory-host/memory-host';
import { createMemoryDownload } from '../../../testing/memory-host/memory-session';
import '../wiring/application-parts'; // the test would wait for it to be read
import { runApplication } from '../wiring/run-application';

/**
 * The data folders made by `start`, for the clean-up to remove.
 */
const folders: string[] = [];
afterEach(async () => {
  // `splice(0)` empties the list as it hands it over, so no folder is removed twice. The retries
  // help where a file is still held for a moment after the application has ended.
  for (const folder of folders.splice(0)) await rm(folder, { recursive: true, maxRetries: 5 });
});

/**
 * Runs the application on a host in memory, with a clock that moves only when told to, and returns
 * once the main window has a page and five seconds have passed on that clock.
 */
async function start() {
  const userData = mkdtempSync(join(tmpdir(), 'application-'));
  folders.push(userData);
  const host = createMemoryHost({ userData });
  const timers = createManualTimers(Date.UTC(2030, 0, 1));
  const signals = new EventEmitter();
  // The cast keeps the type at `Window | null`. These variables are set only inside callbacks,
  // which the compiler does not follow, so a plain null would be taken to stay null.
  let window = null as Window | null;
  let servicePage = null as Page | null;
  host.app.onWindowCreated((created) => {
    // Keeps the first window created and passes over later ones. The listeners are added before
    // the application runs, as it creates its window during the start.
    window ??= created;
  });
  host.app.onPageCreated((created) => {
    if (created.settings.firstScript === 'service-page') servicePage = created;
  });
  await runApplication({ host, environment: { HV_E2E: '1' }, signals, timers });
  assert.ok(window?.page);
  const page = host.drive.page(window.page);
  host.drive.window(window).readyToShow();
  await timers.advanceAsync(5_000);
  return {
    host,
    timers,
    window,
    page,
    // A function, because the page may be created or replaced after `start` has returned. It gives
    // the latest one that was created with the 'service-page' script.
    servicePage: () => servicePage!,
    async end() {
      signals.emit('SIGTERM');
      // Gives the application up to ten steps of 500 ms, five seconds on the manual clock, and
      // stops as soon as there is an exit status. If there is none by then, the result is null and
      // the test's check for 0 fails.
      for (let n = 0; n < 10 && host.drive.exitStatus === null; n++) await timers.advanceAsync(500);
      return host.drive.exitStatus;
    },
  };
}

test('the page hears of every change', async () => {
  const { host, timers, window, page, servicePage, end } = await start();
  const ask = <Answer = unknown>(channel: InvokeChannel, ...args: unknown[]) =>
    page.request(`hv:${channel}`, ...args) as Promise<Answer>;
  let heardBefore = 0;
  // Lets a second pass, then looks only at the messages that came since the last call, for which
  // `heardBefore` marks the place. Order, repeats and further channels do not matter. What happens
  // between two calls counts for the later one, such as showing the window again below.
  async function hearsOf(...expected: EventChannel[]) {
    await timers.advanceAsync(1_000);
    const heard = new Set(page.received.slice(heardBefore).map(({ name }) => name.replace('hv:', '')));
    heardBefore = page.received.length;
    for (const channel of expected) assert.ok(heard.has(channel), `${channel}, but heard of: ${[...heard]}`);
  }

  window.maximize();
  await hearsOf('window:maximizedChanged');
  window.hide();
  await hearsOf('window:shownChanged', 'window:seenChanged');
  window.show();
  window.focus();

  await ask('settings:get');
  await ask('settings:update', {
    language: 'en',
    theme: 'dark',
    hardwareAcceleration: false,
    liveView: { relayOnly: true },
  });
  await hearsOf('settings:changed', 'toast', 'liveView:changed');

  const { id } = await ask<ServiceInstance>('services:add', { type: 'telegram' });
  await ask('services:activate', id);
  await hearsOf('services:listChanged', 'services:statesChanged', 'services:activeChanged');

  page.message('hv:view:bounds', { x: 200, y: 40, width: 800, height: 600 });
  const requestId = await ask<number>('find:start', 'hello', {});
  const site = host.drive.page(servicePage());
  site.findResult({ requestId, activeMatchOrdinal: 1, matches: 2, isFinal: true });
  await hearsOf('find:result');
  // The result is renamed on its way: what the site calls `isFinal` reaches the page as
  // `finalUpdate`.
  const found = { requestId, activeMatchOrdinal: 1, matches: 2, finalUpdate: true };
  assert.deepEqual(page.received.find(({ name }) => name === 'hv:find:result')?.payload, found);

  site.input('mouseDown');
  const file = { suggestedName: 'report.pdf', address: 'https://web.telegram.org/report.pdf', totalBytes: 1 };
  host.drive.session(servicePage().session).startDownload(createMemoryDownload(file, assert.ifError), servicePage());
  await hearsOf('downloads:changed');

  const workspace = await ask<{ id: string }>('workspaces:add', { name: 'Work' });
  await ask('workspaces:activate', workspace.id);
  await hearsOf('workspaces:changed', 'workspaces:activeChanged');

  page.key({ key: 'K', code: 'KeyK', modifiers: ['control', 'shift'] });
  await hearsOf('shortcut');

  assert.equal(await end(), 0);
});
