// Who may watch and control this computer's services from the web.

import { MonitorSmartphone } from 'lucide-react';
import type { SectionScreen } from '../../../../kit/settings-pages/section-screen';
import { useLiveViewAttention } from './attention';
import { LiveViewSettingsPage } from './live-view-settings-page';

/**
 * Ties the page to the settings around it. The keys of tabs must match the keys of panels in
 * LiveViewSettingsPage. Titles, descriptions and infos are full text keys with their "liveview."
 * prefix, unlike the short ones the components give to their translator. Most search ids repeat
 * the anchor of a setting, such as liveView.relayOnly in ConnectionTab, so renaming one means
 * renaming the other. The keywords are plain words, Indonesian and English side by side, and need
 * no translation. useLiveViewAttention is passed on uncalled, as it is a hook and has to run
 * inside a component's render.
 */
export const liveViewSection: SectionScreen = {
  Icon: MonitorSmartphone,
  Page: LiveViewSettingsPage,
  useAttention: useLiveViewAttention,
  tabs: {
    general: 'liveview.tabs.general',
    services: 'liveview.tabs.services',
    control: 'liveview.tabs.control',
    connection: 'liveview.tabs.connection',
    history: 'liveview.tabs.history',
  },
  search: [
    {
      id: 'liveView',
      title: 'settings.tabs.liveView',
      description: 'liveview.page.description',
      keywords: [
        'tampilan langsung',
        'live view',
        'remote',
        'jarak jauh',
        'layar',
        'screen',
        'kendali',
        'control',
        'hp',
        'phone',
        'beta',
      ],
    },
    {
      id: 'liveView.enabled',
      title: 'liveview.master.label',
      description: 'liveview.master.on',
      info: ['liveview.master.info'],
      keywords: ['tampilan langsung', 'live view', 'remote', 'jarak jauh', 'dasbor', 'dashboard'],
    },
    {
      id: 'liveView.pin',
      title: 'liveview.pin.title',
      description: 'liveview.pin.statusBody',
      keywords: ['kode', 'code', 'lupa', 'forgot'],
    },
    {
      id: 'liveView.allowWhileLocked',
      title: 'liveview.options.allowLocked',
      description: 'liveview.options.allowLockedBody',
      info: ['liveview.options.allowLockedInfo'],
      keywords: ['terkunci', 'locked', 'kunci'],
    },
    {
      id: 'liveView.relayOnly',
      title: 'liveview.options.relayOnly',
      description: 'liveview.options.relayOnlyBody',
      info: ['liveview.options.relayOnlyInfo'],
      keywords: ['relay', 'turn', 'ip', 'alamat', 'address'],
    },
    {
      id: 'liveView.inputPolicy',
      title: 'liveview.inputPolicy.title',
      description: 'liveview.inputPolicy.description',
      info: ['liveview.inputPolicy.info', 'liveview.inputPolicy.note', 'liveview.inputPolicy.noteInfo'],
      keywords: ['mode pemilik', 'owner mode', 'bersama', 'shared', 'ketat', 'strict', 'jeda', 'pause', 'bersamaan'],
    },
    {
      id: 'liveView.lanDirect',
      title: 'liveview.lan.label',
      description: 'liveview.lan.body',
      info: ['liveview.lan.info'],
      keywords: ['lan', 'wi-fi', 'wifi', 'jaringan', 'network', 'langsung', 'direct'],
    },
    {
      id: 'liveView.compat',
      title: 'liveview.compat.label',
      description: 'liveview.compat.body',
      info: ['liveview.quality.leadInfo', 'liveview.quality.uploadInfo'],
      keywords: ['klasik', 'classic', 'kompatibel', 'compatibility', 'kualitas', 'quality'],
    },
    {
      id: 'liveView.newServicePermission',
      title: 'liveview.newServices.label',
      description: 'liveview.newServices.description',
      info: ['liveview.newServices.info', 'liveview.prompt.info'],
      keywords: ['izin', 'permission', 'layanan baru', 'new service', 'izinkan semua', 'allow all'],
      tab: 'services',
    },
    {
      id: 'liveView.history',
      title: 'liveview.history.title',
      description: 'liveview.history.description',
      info: ['liveview.how.info'],
      keywords: ['riwayat sesi', 'session history', 'hapus riwayat', 'clear history', 'keamanan', 'security'],
      tab: 'history',
    },
  ],
};
