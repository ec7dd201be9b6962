// Proxies and VPNs, and which services take them.
import { Network } from 'lucide-react';
import type { SectionScreen } from '../../../../kit/settings-pages/section-screen';
import { useAppStore } from '../../../../state/store/app-store';
import { NetworkSettingsPage } from './network-settings-page';

/**
 * Describes the network section to the settings: its icon, its page, its attention mark and what
 * the search finds. After the first, the ids of the search entries are those of the
 * `SettingAnchor` elements on the page, so an id must change in both places. The texts are
 * translation keys, while the keywords are plain Indonesian and English words.
 */
export const networkSection: SectionScreen = {
  Icon: Network,
  Page: NetworkSettingsPage,
  // A hook, so it must be called while rendering. One profile in the `error` state is enough for
  // the mark.
  useAttention: () =>
    useAppStore(({ networkStatuses }) =>
      Object.values(networkStatuses).some(({ state }) => state === 'error') ? 'danger' : null,
    ),
  search: [
    {
      id: 'network',
      title: 'settings.tabs.network',
      description: 'network.intro',
      info: ['network.killSwitch', 'network.keyring.info'],
      keywords: ['proxy', 'vpn', 'socks', 'socks5', 'http', 'ip', 'jaringan', 'network'],
    },
    {
      id: 'network.default',
      title: 'network.defaultTitle',
      description: 'network.defaultBody',
      keywords: ['proxy bawaan', 'default proxy', 'vpn bawaan', 'default vpn', 'semua layanan', 'all services'],
    },
    {
      id: 'network.profiles',
      title: 'network.listTitle',
      description: 'network.emptyBody',
      info: ['network.listInfo', 'network.dnsNote'],
      keywords: ['daftar', 'list', 'ubah', 'edit', 'hapus', 'remove', 'uji', 'test'],
    },
    { id: 'network.add', title: 'network.add', keywords: ['proxy', 'vpn'] },
    {
      id: 'network.wireguard',
      title: 'network.importWireguard',
      description: 'network.editor.wireguardBody',
      keywords: ['vpn', 'conf', 'konfigurasi', 'configuration', 'terowongan', 'tunnel'],
    },
  ],
};
