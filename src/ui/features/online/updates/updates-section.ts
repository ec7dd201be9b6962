// Updates of the application itself.
import { RefreshCw } from 'lucide-react';
import type { SectionScreen } from '../../../kit/settings-pages/section-screen';
import { useAppStore } from '../../../state/store/app-store';
import { useUpdatePill } from './update-pill';
import { UpdatesSettingsPage } from './updates-page';

/**
 * The search ids equal the anchors of the switches on the page, apart from 'updates', which stands
 * for the page as a whole. Keys that start with `updates.` are those the page reads through its
 * updates translator without that prefix, so 'updates.beta.label' is its 'beta.label'.
 */
export const updatesSection: SectionScreen = {
  Icon: RefreshCw,
  Page: UpdatesSettingsPage,
  // Runs as a hook, so both values are read before they are combined; a short circuit between them
  // would change the number of hooks from render to render.
  useAttention() {
    const hasNews = useUpdatePill() !== null;
    // Covers a waiting remote request as well. Either keeps the mark on after the pill was put
    // away.
    const isRejected = useAppStore(({ update }) => Boolean(update.rejected || update.remoteRequest));
    return hasNews || isRejected ? 'accent' : null;
  },
  search: [
    {
      id: 'updates',
      title: 'settings.tabs.updates',
      keywords: ['update', 'pembaruan', 'versi', 'version', 'upgrade'],
    },
    {
      id: 'updates.auto',
      title: 'settings.updates.auto',
      description: 'settings.updates.autoBody',
      keywords: ['update', 'otomatis', 'auto'],
    },
    {
      id: 'updates.autoInstallIdle',
      title: 'updates.autoInstallIdle',
      description: 'updates.autoInstallIdleBody',
      info: ['updates.autoInstallIdleInfo'],
      keywords: ['otomatis', 'automatic', 'pasang', 'install', 'pembaruan', 'update', 'mulai ulang', 'restart'],
    },
    {
      id: 'updates.notifyOs',
      title: 'updates.notifyOs',
      description: 'updates.notifyOsBody',
      keywords: ['notifikasi', 'notification', 'pembaruan', 'update', 'toast'],
    },
    {
      id: 'updates.beta',
      title: 'updates.beta.label',
      description: 'updates.beta.body',
      info: ['updates.beta.leave'],
      keywords: ['beta', 'kanal', 'channel', 'uji', 'test', 'prarilis', 'prerelease'],
    },
  ],
};
