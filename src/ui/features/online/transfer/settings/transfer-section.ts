// Signed-in services from one computer to another.
import { ArrowLeftRight } from 'lucide-react';
import type { SectionScreen } from '../../../../screens/settings/section-screen';
import { TransferSettingsPage } from './transfer-settings-page';

export const transferSection: SectionScreen = {
  Icon: ArrowLeftRight,
  Page: TransferSettingsPage,
  tabs: { devices: 'transfer.tabs.devices', history: 'transfer.tabs.history' },
  search: [
    {
      id: 'transfer',
      title: 'settings.tabs.transfer',
      description: 'transfer.page',
      keywords: [
        'transfer',
        'pindah sesi',
        'salin sesi',
        'move session',
        'copy session',
        'pc lain',
        'another pc',
        'laptop',
        'qr',
      ],
    },
    {
      id: 'transfer.device',
      title: 'transfer.device.fingerprint',
      keywords: ['sidik', 'fingerprint', 'x25519', 'cocokkan', 'verify'],
    },
    {
      id: 'transfer.peers',
      title: 'transfer.peers.title',
      keywords: ['tujuan', 'destination', 'percayai', 'trust', 'perangkat lain', 'other device'],
    },
    { id: 'transfer.history', title: 'transfer.history.title', keywords: ['riwayat transfer', 'transfer history'] },
    {
      id: 'transfer.how',
      title: 'transfer.how.title',
      keywords: ['cara kerja', 'how it works', 'enkripsi', 'encryption', 'hpke', 'cookie'],
    },
  ],
};
