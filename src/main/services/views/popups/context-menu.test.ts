import { expect, test } from 'vitest';
import { DEFAULT_SETTINGS } from '../../../../shared/app/settings';
import { createTestViews } from '../../../../testing/fixtures/test-views';
import { createMemoryHost } from '../../../../testing/memory-host/memory-host';
import type { ViewsDeps } from '../views-deps';

test('a picture is said to go to the Downloads folder only when the person is not asked where to', async () => {
  const host = createMemoryHost();
  const buildContextMenu: ViewsDeps['buildContextMenu'] = (_, { downloadUrl }) => {
    downloadUrl('https://chat.example/cat.png');
    return [];
  };
  const { open, setSettings, toasts } = createTestViews(host, { deps: { buildContextMenu } });
  const site = host.drive.page((await open()).page);

  setSettings({ ...DEFAULT_SETTINGS, downloads: { askWhereToSave: true } });
  site.contextMenu({});
  expect(toasts).toEqual([]);

  setSettings(DEFAULT_SETTINGS);
  site.contextMenu({});
  expect(toasts.map(({ message }) => message)).toEqual(['Saving the image to your Downloads folder…']);
});
