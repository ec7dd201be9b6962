// The computer to send to.
import { Laptop, TriangleAlert } from 'lucide-react';
import type { TransferPeer } from '../../../../../shared/online/transfer-status';
import { Callout } from '../../../../kit/controls/callout';
import { RadioCards } from '../../../../kit/controls/radio-cards';
import { Spinner } from '../../../../kit/controls/spinner';
import { useAppStore } from '../../../../state/store/app-store';
import { useTranslator } from '../../../../texts/ui-translator';
import { PeerPinBadge, PeerStatusLine, PeersFailure } from '../pieces/peer-pieces';
import { useTransferStore } from '../transfer-store';

/**
 * Lets the user pick the receiving computer and explains what its key state means. The choice
 * itself is held by the caller, which works out the destination with the helper below and passes
 * it back in. A peer whose key has changed can still be selected, so that its warning can be read,
 * while an unsupported one is disabled; being selected is therefore not the same as being able to
 * receive.
 */
export const canReceive = ({ supported, pin }: TransferPeer) => supported && pin !== 'changed';

/** The only one that can receive need not be chosen. */
export function transferPeerChoice(chosenId: string | null, peers: readonly TransferPeer[]) {
  // An explicit choice wins even if that peer cannot receive, so callers must still test it with
  // `canReceive`. With nothing chosen, three peers of which one is unsupported and one has a
  // changed key leave one candidate, and that one is taken. With two candidates the result is
  // undefined.
  const possible = peers.filter(canReceive);
  return (
    peers.find(({ desktopClientId }) => desktopClientId === chosenId) ??
    (possible.length === 1 ? possible[0] : undefined)
  );
}

export function DestinationPicker({
  destination,
  onChoose,
}: {
  destination: TransferPeer | undefined;
  onChoose: (id: string) => void;
}) {
  const { t } = useTranslator();
  const { state, data: peers, error } = useTransferStore((store) => store.peers);
  const hasOwnServer = useAppStore(({ appInfo }) => appInfo.hasOwnServer);
  // The load state matters only while there is nothing to list. Peers that are already in the
  // store stay on screen during a reload.
  if (peers.length === 0) {
    if (state === 'error') return <PeersFailure error={error} />;
    if (state === 'ready')
      return <Callout tone="neutral">{t(hasOwnServer ? 'transfer.peers.ownServer' : 'transfer.send.noPeers')}</Callout>;
    return (
      <p role="status" className="flex items-center gap-2 text-body-sm text-muted">
        <Spinner className="size-4" />
        {t('transfer.send.loadingPeers')}
      </p>
    );
  }
  const values = { name: destination?.name, fingerprint: destination?.keyFingerprint ?? '' };
  return (
    <>
      <RadioCards
        ariaLabel={t('transfer.send.destination')}
        columns={peers.length > 1 ? 2 : 1}
        value={destination?.desktopClientId ?? null}
        onChange={onChoose}
        options={peers.map((peer) => ({
          value: peer.desktopClientId,
          title: peer.name,
          icon: <Laptop aria-hidden />,
          badge: <PeerPinBadge pin={peer.pin} />,
          description: <PeerStatusLine peer={peer} />,
          disabled: !peer.supported,
        }))}
      />
      {destination?.pin === 'new' && <Callout>{t('transfer.send.firstTime', values)}</Callout>}
      {destination?.pin === 'changed' && (
        <Callout tone="danger" icon={<TriangleAlert aria-hidden />}>
          {t('transfer.send.changed', values)}
        </Callout>
      )}
    </>
  );
}
