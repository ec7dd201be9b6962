import { expect, test } from 'vitest';
import type { PermissionQuestion } from '../../../../host/api';
import { createMemoryHost } from '../../../../testing/memory-host/memory-host';
import { nullLogger } from '../../../base/logging/logger';
import { installGlobalHardening } from './page-hardening';
import { hardenDefaultSession } from './ui-session';

test('no page of the application ever leaves the web', async () => {
  const host = createMemoryHost();
  installGlobalHardening(host.app, nullLogger);
  const site = host.drive.page(host.createView({ partition: 'x' }).page);
  expect(await site.navigate('https://a.example/')).toBe(true);
  expect([await site.navigate('mailto:a@b.example'), site.redirect('file:///etc/passwd')]).toEqual([false, false]);
});

test('the UI page may copy, and nothing else', async () => {
  const host = createMemoryHost();
  const session = host.session('');
  const ui = host.createView({ partition: '' }).page;
  const other = host.createView({ partition: '' }).page;
  hardenDefaultSession({ session, isUiPage: (page) => page === ui });

  const copy: PermissionQuestion = {
    page: ui,
    permission: 'clipboard-sanitized-write',
    mediaKinds: [],
    requestingUrl: 'app://hv/',
    isMainFrame: true,
  };
  const drive = host.drive.session(session);
  expect([
    await drive.askPermission(copy),
    await drive.askPermission({ ...copy, page: other }),
    await drive.askPermission({ ...copy, permission: 'notifications' }),
    drive.checkPermission({ ...copy, permission: 'media', mediaKinds: ['audio'] }),
  ]).toEqual([true, false, false, false]);
});
