// The small print of a profile's row: who uses it, and how its tunnel is doing.
import type { NetworkProfileStatus } from '../../../../../shared/privacy/network-profile';
import type { ServiceInstance } from '../../../../../shared/services/service';
import { Tooltip } from '../../../../kit/controls/tooltip';
import { ServiceIconTile } from '../../../../kit/icons/service-icon-tile';
import { formatBytes } from '../../../../logic/formatters/byte-sizes';
import { useNow } from '../../../../texts/clocks';
import { formatRelative } from '../../../../texts/time-format';
import { useTranslator } from '../../../../texts/ui-translator';

/**
 * Renders two lines for a profile's row: the services that use it, and the handshake and traffic
 * of its tunnel. Both work from props alone and store nothing. At most four icons are drawn, but
 * the count and the tooltip cover all users: six services give four icons, the number six and six
 * names.
 */
export function ProfileUsersLine({ users }: { users: readonly ServiceInstance[] }) {
  const { t, tp } = useTranslator();
  if (users.length === 0) return <span>{t('network.unused')}</span>;
  return (
    <Tooltip content={users.map(({ name }) => name).join(', ')}>
      <button type="button" className="flex cursor-default items-center gap-1.5 rounded-sm">
        <span aria-hidden className="flex -space-x-1">
          {users.slice(0, 4).map(({ id, type, name, iconDataUrl }) => (
            <ServiceIconTile key={id} type={type} name={name} icon={iconDataUrl} size={18} />
          ))}
        </span>
        {tp('network.usedBy', users.length)}
      </button>
    </Tooltip>
  );
}

/**
 * The caller must first check that the status has a tunnel, as the type excludes null and
 * undefined.
 */
export function TunnelStatusLine({ handshakeAt, rx, tx }: NonNullable<NetworkProfileStatus['tunnel']>) {
  const { t, lang } = useTranslator();
  const now = useNow();
  // Without a handshake time there is nothing to measure from `now`, so the line says that the
  // tunnel is waiting. The traffic is shown in both cases.
  const handshake = handshakeAt
    ? t('network.tunnel.handshake', { time: formatRelative(handshakeAt, now, lang, t('time.justNow')) })
    : t('network.tunnel.waiting');
  return (
    <span>
      {handshake} · {t('network.tunnel.traffic', { rx: formatBytes(rx, lang), tx: formatBytes(tx, lang) })}
    </span>
  );
}
