// The same setup on several computers, and in a file.
import { RefreshCw } from 'lucide-react';
import type { SectionScreen } from '../../../kit/settings-pages/section-screen';
import { SyncSettingsPage } from './sync-settings-page';
import { useSyncAttention } from './sync-status';

/**
 * Describes sync and backup to the settings as plain data, with the page, the icon, the tabs and
 * the entries of the search. Titles, descriptions, info and tab labels are text keys, whereas the
 * keywords are literal words, Indonesian and English mixed, so that a search can match either
 * language. `useAttention` is handed over as a hook and not called here, so whoever calls it must
 * keep to the rules of hooks. The keys of `tabs` are the same as those of `panels` in
 * `SyncSettingsPage`, so a tab renamed here must be renamed there too.
 */
export const syncSection: SectionScreen = {
  Icon: RefreshCw,
  Page: SyncSettingsPage,
  useAttention: useSyncAttention,
  tabs: { sync: 'sync.tabs.sync', backup: 'sync.tabs.backup' },
  search: [
    {
      id: 'sync',
      title: 'settings.tabs.sync',
      description: 'settings.pages.sync',
      keywords: ['sinkron', 'sinkronisasi', 'sync'],
    },
    {
      id: 'sync.sync',
      title: 'sync.title',
      description: 'sync.secure',
      info: ['sync.secureInfo'],
      keywords: ['sync', 'sinkron', 'komputer lain', 'other computer', 'device', 'perangkat', 'enkripsi', 'encryption'],
    },
    {
      id: 'sync.auto',
      tab: 'sync',
      title: 'sync.options.auto',
      description: 'sync.options.autoBody',
      info: ['sync.options.autoInfo'],
      keywords: ['sync', 'auto', 'otomatis'],
    },
    {
      id: 'sync.secrets',
      tab: 'sync',
      title: 'sync.options.secrets',
      description: 'sync.options.secretsBody',
      info: ['sync.options.secretsInfo'],
      keywords: ['password', 'kata sandi', 'rahasia', 'secret'],
    },
    {
      id: 'sync.backupExport',
      title: 'backup.export.action',
      description: 'backup.export.body',
      info: ['backup.export.info'],
      keywords: ['backup', 'cadangan', 'ekspor', 'export', 'hvbackup', 'simpan'],
    },
    {
      id: 'sync.backupRestore',
      title: 'backup.restore.action',
      description: 'backup.restore.body',
      info: ['backup.restore.info'],
      keywords: ['restore', 'pulihkan', 'import', 'impor', 'hvbackup'],
    },
  ],
};
