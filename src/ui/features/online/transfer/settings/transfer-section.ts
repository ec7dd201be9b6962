// Signed-in services from one computer to another.
import { ArrowLeftRight } from 'lucide-react';
import type { SectionScreen } from '../../../../kit/settings-pages/section-screen';
import { TransferSettingsPage } from './transfer-settings-page';

/**
 * Ties the page to the settings and to their search. The keys of `tabs` must be the same as those
 * of the panels that TransferSettingsPage hands over, 'devices' and 'history'. The ids
 * 'transfer.device', 'transfer.peers' and 'transfer.how' return there as SettingAnchor ids, so a
 * renamed one has to change in both places. Titles, descriptions and `info` hold text keys, while
 * the keywords are literal words in Indonesian and English. An explanation added to the list of
 * how it works should get its Info key here as well, or its text is not listed for the search.
 */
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
      description: 'transfer.device.body',
      info: ['transfer.device.fingerprintInfo'],
      keywords: ['sidik', 'fingerprint', 'x25519', 'cocokkan', 'verify'],
    },
    {
      id: 'transfer.peers',
      title: 'transfer.peers.title',
      description: 'transfer.peers.body',
      info: ['transfer.peers.pinHint.newInfo', 'transfer.peers.pinHint.changedInfo'],
      keywords: ['tujuan', 'destination', 'percayai', 'trust', 'perangkat lain', 'other device'],
    },
    {
      id: 'transfer.history',
      title: 'transfer.history.title',
      description: 'transfer.history.emptyBody',
      info: ['transfer.history.info'],
      keywords: ['riwayat transfer', 'transfer history'],
    },
    {
      id: 'transfer.how',
      title: 'transfer.how.title',
      description: 'transfer.how.e2e',
      info: [
        'transfer.how.e2eInfo',
        'transfer.how.carriedInfo',
        'transfer.how.notCarriedInfo',
        'transfer.how.fingerprintInfo',
        'transfer.how.integrityInfo',
      ],
      keywords: ['cara kerja', 'how it works', 'enkripsi', 'encryption', 'hpke', 'cookie'],
    },
  ],
};
