// The glyph of each kind of network profile.
import { Globe, GlobeLock, ShieldCheck, Waypoints } from 'lucide-react';
import type { NetworkProfileType } from '../../../shared/privacy/network-profile';

const TYPE_ICONS = { http: Globe, https: GlobeLock, socks5: Waypoints, wireguard: ShieldCheck };

export function ProfileTypeIcon({ type }: { type: NetworkProfileType }) {
  const Icon = TYPE_ICONS[type];
  return <Icon aria-hidden />;
}
