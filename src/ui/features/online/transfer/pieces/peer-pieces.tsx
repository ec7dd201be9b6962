// How the send dialog and the settings show the user's other computers.
import { Check, KeyRound, RefreshCw, TriangleAlert } from 'lucide-react';
import type { PeerPin, TransferPeer } from '../../../../../shared/online/transfer-status';
import { Button } from '../../../../kit/controls/button';
import { Callout } from '../../../../kit/controls/callout';
import { cn } from '../../../../kit/controls/class-names';
import { StatusBadge } from '../../../../kit/icons/status-badge';
import { StatusDot } from '../../../../kit/settings-widgets/status-dot';
import { useNow } from '../../../../texts/clocks';
import { formatDate, formatRelative } from '../../../../texts/time-format';
import { useTranslator } from '../../../../texts/ui-translator';
import { errorText } from '../transfer-rules';
import { loadTransferPeers, useTransferStore } from '../transfer-store';
import { FingerprintText } from './fingerprint-text';

/**
 * Shows a peer's key state, its presence and its fingerprint, and lets the user load the peers
 * again. The badge and the status line draw whatever peer they are handed, while the reload button
 * and the failure callout both start the same load in the transfer store. Peers that share a name
 * are told apart by the day they signed in, which the status line looks up in the whole peer list.
 */
const PINS = {
  new: { tone: 'info', Icon: KeyRound },
  trusted: { tone: 'success', Icon: Check },
  changed: { tone: 'danger', Icon: TriangleAlert },
} as const;

export function PeerPinBadge({ pin }: { pin: PeerPin | null }) {
  const { t } = useTranslator();
  if (pin === null) return null;
  const { tone, Icon } = PINS[pin];
  return (
    <StatusBadge tone={tone}>
      <Icon aria-hidden />
      {t(`transfer.peers.pin.${pin}`)}
    </StatusBadge>
  );
}

/** Of two computers with one name, this is all that a person may remember. */
function useSignInDay({ desktopClientId, name, signedInAt }: TransferPeer): string[] {
  const { t, lang } = useTranslator();
  // A peer is not its own twin, hence the comparison of ids. Two peers named "Laptop" with
  // different ids both get a sign-in day; a lone "Laptop" gets none.
  const hasTwin = useTransferStore(({ peers }) =>
    peers.data.some((other) => other.name === name && other.desktopClientId !== desktopClientId),
  );
  // An array, so that the status line can spread it: an empty one adds no stray separator.
  return hasTwin && signedInAt ? [t('transfer.peers.signedIn', { date: formatDate(signedInAt, lang) })] : [];
}

/**
 * The presence row needs a fingerprint or at least one detail. A peer with neither shows just the
 * unsupported text, without its presence or sign-in day.
 */
export function PeerStatusLine({ peer, details = [] }: { peer: TransferPeer; details?: readonly string[] }) {
  const { t, lang } = useTranslator();
  const { online, keyFingerprint, lastSeenAt } = peer;
  const time = formatRelative(lastSeenAt, useNow(), lang, t('time.justNow'));
  const signInDay = useSignInDay(peer);
  // Null means that the presence is not known. It is tested first because it is falsy too and
  // would otherwise read as "last seen".
  const presence = t(`transfer.peers.${online === null ? 'unknown' : online ? 'online' : 'lastSeen'}`, { time });
  return (
    <span className="flex flex-col gap-1 text-caption text-muted">
      {(keyFingerprint || details.length > 0) && (
        <span className="flex items-center gap-1.5">
          <StatusDot tone={online === null ? 'warning' : online ? 'success' : 'muted'} />
          {[presence, ...signInDay, ...details].join(' · ')}
        </span>
      )}
      {keyFingerprint ? (
        <FingerprintText value={keyFingerprint} size="sm" />
      ) : (
        <span className="text-warning">{t('transfer.peers.unsupported')}</span>
      )}
    </span>
  );
}

export function ReloadPeersButton() {
  const { t } = useTranslator();
  // The loading state is shared, so the button also spins and locks during a load that was started
  // elsewhere, such as by the send dialog when it opens.
  const isLoading = useTransferStore(({ peers }) => peers.state === 'loading');
  return (
    <Button
      variant="ghost"
      size="icon-sm"
      aria-label={t('transfer.peers.refresh')}
      disabled={isLoading}
      onClick={loadTransferPeers}
    >
      <RefreshCw aria-hidden className={cn(isLoading && 'animate-spin')} />
    </Button>
  );
}

export function PeersFailure({ error }: { error: unknown }) {
  const { t } = useTranslator();
  return (
    <Callout
      tone="danger"
      title={t('transfer.peers.loadFailed')}
      action={
        <Button size="sm" onClick={loadTransferPeers}>
          {t('transfer.retry')}
        </Button>
      }
    >
      {errorText(t, error)}
    </Callout>
  );
}
