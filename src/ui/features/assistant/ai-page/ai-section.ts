// The link to the user's assistant, and what it may do.
import { Sparkles } from 'lucide-react';
import type { SectionScreen } from '../../../kit/settings-pages/section-screen';
import { AiSettingsPage, useLinkAttention } from './ai-settings-page';

/**
 * Describes the assistant's section of the settings as plain data: its icon, page, attention hook,
 * tabs and search entries. The keys of `tabs` are the ones `AiTabs` uses for its panels, so a tab
 * has to be added or renamed in both places. Apart from `ai`, each search id is also the id of an
 * anchor on the page, and a renamed anchor needs the same change here. Titles, descriptions and
 * infos are translation keys, while the keywords are literal words, Indonesian and English mixed.
 * `useAttention` is a hook and has to be called as one, during rendering.
 */
export const aiSection: SectionScreen = {
  Icon: Sparkles,
  Page: AiSettingsPage,
  useAttention: useLinkAttention,
  tabs: {
    connection: 'settings.ai.tabs.connection',
    permissions: 'settings.ai.tabs.permissions',
    data: 'settings.ai.tabs.data',
    advanced: 'settings.ai.tabs.advanced',
  },
  search: [
    {
      id: 'ai',
      title: 'settings.tabs.ai',
      description: 'settings.pages.ai',
      keywords: [
        ...['ai', 'pairing', 'izin', 'permission', 'bot', 'otomasi', 'automation'],
        ...['asisten', 'assistant', 'hub', 'mcp', 'jeda', 'pause'],
      ],
    },
    {
      id: 'ai.pair',
      title: 'settings.ai.pairTitle',
      description: 'settings.ai.pairBody',
      info: ['settings.ai.pairInfo', 'settings.ai.keyring.info'],
      keywords: ['pairing', 'unpair', 'pasangkan', 'putuskan', 'koneksi', 'connection'],
    },
    {
      id: 'ai.permissions',
      title: 'settings.ai.permissions',
      description: 'settings.ai.permissionsBody',
      info: ['settings.ai.permissionsInfo'],
      keywords: ['akses', 'access'],
    },
    {
      id: 'ai.forward',
      title: 'settings.ai.forwardIncoming',
      description: 'settings.ai.forwardIncomingBody',
      info: ['settings.ai.forwardIncomingInfo'],
      keywords: ['pesan baru', 'new messages', 'notifikasi', 'notification', 'otomatis', 'automatic'],
    },
    {
      id: 'ai.privacy',
      title: 'settings.ai.privacyTitle',
      description: 'settings.ai.privacyBody',
      info: ['settings.ai.privacyInfo'],
      keywords: ['data', 'penyimpanan', 'storage', 'hapus', 'delete', 'enkripsi', 'encryption'],
    },
    {
      id: 'ai.limits',
      title: 'settings.ai.limits',
      description: 'settings.ai.limitsBody',
      keywords: ['per menit', 'per jam', 'per minute', 'per hour', 'rate limit'],
    },
    {
      id: 'ai.notify',
      title: 'settings.ai.notifyOnCommand',
      description: 'settings.ai.notifyOnCommandBody',
      info: ['settings.ai.notifyOnCommandInfo'],
      keywords: ['notifikasi', 'notification', 'pemberitahuan', 'alert', 'toast'],
    },
  ],
};
