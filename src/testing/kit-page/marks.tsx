// The brand, services, workspaces and everything that shows a state.

import type { HubConnection } from '../../shared/online/hub-status';
import { LogoMark } from '../../ui/kit/icons/brand-mark';
import { HubOrb } from '../../ui/kit/icons/hub-orb';
import { PrivacyMarker } from '../../ui/kit/icons/privacy-marker';
import { ServiceIconTile } from '../../ui/kit/icons/service-icon-tile';
import { hubConnectionTone, StatusBadge } from '../../ui/kit/icons/status-badge';
import { TopProgress } from '../../ui/kit/icons/top-progress';
import { Wordmark } from '../../ui/kit/icons/wordmark';
import { AllWorkspacesAvatar, WorkspaceAvatar } from '../../ui/kit/icons/workspace-avatar';
import { WORKSPACE_EMOJIS, WORKSPACE_ICON_NAMES } from '../../ui/kit/icons/workspace-icons';
import { WORKSPACE_COLORS } from '../../ui/logic/model/workspace-look';
import { useAppStore } from '../../ui/state/store/app-store';
import { Row } from './row';

const CONNECTIONS = Object.keys(hubConnectionTone) as HubConnection[];
const ICONS = [...WORKSPACE_ICON_NAMES, ...WORKSPACE_EMOJIS];
const colorAt = (index: number) => WORKSPACE_COLORS[index % WORKSPACE_COLORS.length] as string;

export function MarkSection() {
  const catalog = useAppStore((state) => state.catalog);
  return (
    <>
      <Row label="brand">
        {[64, 40, 32, 24, 16].map((size) => (
          <LogoMark key={size} size={size} />
        ))}
        {[64, 40, 32, 24, 16].map((size) => (
          <LogoMark key={size} size={size} variant="mark" />
        ))}
        <LogoMark size={64} variant="mark" animation="typing" label="Halvana" />
      </Row>
      <Row label="name">
        <Wordmark label="Halvana" />
        <Wordmark className="h-12" />
      </Row>
      <Row label="services">
        {catalog.map(({ id, name, color }) => (
          <ServiceIconTile key={id} type={id} name={name} size={48} glow={color} />
        ))}
        {['Toko Sari', 'Budi', 'あおい', ''].map((name) => (
          <ServiceIconTile key={name} type="custom" name={name} />
        ))}
      </Row>
      <Row label="hub">
        {CONNECTIONS.map((connection) => (
          <span key={connection} className="flex items-center gap-2 pr-2">
            <HubOrb connection={connection} />
            <StatusBadge tone={hubConnectionTone[connection]}>{connection}</StatusBadge>
          </span>
        ))}
      </Row>
      <Row label="privacy">
        <PrivacyMarker privacy={{ kind: 'vpn', profileError: false, adblockOwn: false }} />
        <PrivacyMarker privacy={{ kind: 'proxy', profileError: false, adblockOwn: false }} />
        <PrivacyMarker privacy={{ kind: 'vpn', profileError: true, adblockOwn: false }} />
        <PrivacyMarker privacy={{ kind: null, profileError: false, adblockOwn: true }} />
      </Row>
      <Row label="workspaces">
        <AllWorkspacesAvatar />
        <AllWorkspacesAvatar active />
        {ICONS.map((icon, index) => (
          <WorkspaceAvatar key={icon} workspace={{ icon, color: colorAt(index) }} active={index % 3 === 0} />
        ))}
      </Row>
      <TopProgress active label="Memuat" />
    </>
  );
}
