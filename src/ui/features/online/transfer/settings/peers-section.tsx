// The user's other computers, and the place where a changed key is trusted again.
import { Laptop, TriangleAlert } from 'lucide-react';
import { useState } from 'react';
import type { TransferPeer } from '../../../../../shared/online/transfer-status';
import { Button } from '../../../../kit/controls/button';
import { cn } from '../../../../kit/controls/class-names';
import { InfoTip } from '../../../../kit/controls/info-tip';
import { ConfirmDialog } from '../../../../kit/dialogs/confirm-dialog';
import { EmptyState } from '../../../../kit/settings-widgets/empty-state';
import { LoadingRows } from '../../../../kit/settings-widgets/loading-rows';
import { SettingsSection } from '../../../../kit/settings-widgets/settings-section';
import { toast } from '../../../../logic/toasts/toast-queue';
import { useAppStore } from '../../../../state/store/app-store';
import { useTranslator } from '../../../../texts/ui-translator';
import { FingerprintText } from '../pieces/fingerprint-text';
import { PeerPinBadge, PeerStatusLine, PeersFailure, ReloadPeersButton } from '../pieces/peer-pieces';
import { canReceive } from '../send/destination-picker';
import { errorText } from '../transfer-rules';
import { loadTransferPeers, openTransferSend, trustTransferPeer, useTransferStore } from '../transfer-store';

/**
 * Indexed with the platform of a peer when its row is built, so a platform added to TransferPeer
 * needs a name here too.
 */
const PLATFORM_NAMES = { win32: 'Windows', darwin: 'macOS', linux: 'Linux' } as const;

/**
 * Trusting takes two steps: the button only opens the question, and the dialog's confirmation runs
 * `trust`. The fingerprint comes in as its own prop because the row has already ruled out a peer
 * without one.
 */
function TrustButton({
  peer: { desktopClientId, name, pin },
  fingerprint,
}: {
  peer: TransferPeer;
  fingerprint: string;
}) {
  const { t } = useTranslator();
  const [isAsking, setIsAsking] = useState(false);

  // A failed request is caught here and ends as a toast and the result false, so `onConfirm` gets
  // no rejection from it.
  async function trust() {
    try {
      // Sends the very fingerprint that the dialog shows, not just the id of the peer, so that the
      // consent is bound to one key.
      await trustTransferPeer(desktopClientId, fingerprint);
      return toast.success(t('transfer.peers.trusted', { name }));
    } catch (error) {
      toast.error(errorText(t, error));
      // The list may be out of date after a failure, for example when the key has changed once
      // more. Reloading brings the current fingerprint into the row. loadTransferPeers keeps its
      // own errors in the store, so nothing has to wait for it.
      void loadTransferPeers();
      return false;
    }
  }

  // The dialog stands outside the condition on `pin`. When trust succeeds, the store swaps the
  // peer first and the button disappears, while the dialog stays mounted and can finish its
  // confirmation.
  return (
    <>
      {pin === 'changed' && (
        <Button variant="danger-soft" size="sm" onClick={() => setIsAsking(true)}>
          {t('transfer.peers.trust')}
        </Button>
      )}
      <ConfirmDialog
        open={isAsking}
        onOpenChange={setIsAsking}
        tone="primary"
        size="md"
        title={t('transfer.peers.trustTitle', { name })}
        description={t('transfer.peers.trustBody', { name })}
        confirmLabel={t('transfer.peers.trustConfirm')}
        onConfirm={trust}
      >
        <div className="flex flex-col gap-1 rounded-lg border border-line bg-sunken px-4 py-3">
          <p className="text-caption text-muted">{t('transfer.peers.trustCurrent', { name })}</p>
          <FingerprintText value={fingerprint} size="lg" />
        </div>
      </ConfirmDialog>
    </>
  );
}

/**
 * Sending needs two things: `canSend`, which holds for the whole page, and canReceive, which
 * judges this one peer. The button then opens the send dialog with this computer as target and no
 * service chosen. The line with the hint appears just for the pins 'new' and 'changed', and only
 * the second is coloured as a danger.
 */
function TransferPeerRow({ peer, canSend }: { peer: TransferPeer; canSend: boolean }) {
  const { t } = useTranslator();
  const { desktopClientId, name, pin, keyFingerprint } = peer;
  return (
    <div
      className={cn(
        'flex flex-wrap items-center gap-x-3 gap-y-2 px-4 py-3 first:rounded-t-lg last:rounded-b-lg',
        pin === 'changed' && 'bg-danger-soft',
      )}
    >
      <div className="flex min-w-0 flex-1 basis-56 flex-col gap-1">
        <p className="flex items-center gap-2 font-medium text-body-sm">
          <span className="truncate">{name}</span>
          <PeerPinBadge pin={pin} />
        </p>
        <PeerStatusLine
          peer={peer}
          details={[PLATFORM_NAMES[peer.platform], t('transfer.peers.version', { version: peer.appVersion })]}
        />
      </div>
      {keyFingerprint && <TrustButton peer={peer} fingerprint={keyFingerprint} />}
      <Button
        size="sm"
        disabled={!canSend || !canReceive(peer)}
        onClick={() => openTransferSend({ target: desktopClientId })}
      >
        {t('transfer.peers.send')}
      </Button>
      {(pin === 'new' || pin === 'changed') && (
        <div
          className={cn(
            'flex basis-full items-center gap-1.5 text-caption',
            pin === 'changed' ? 'text-danger' : 'text-muted',
          )}
        >
          {pin === 'changed' && <TriangleAlert aria-hidden className="size-3.5 shrink-0" />}
          {t(`transfer.peers.pinHint.${pin}`)}
          <InfoTip
            label={`${name} · ${t(`transfer.peers.pin.${pin}`)}`}
            content={t(`transfer.peers.pinHint.${pin}Info`)}
          />
        </div>
      )}
    </div>
  );
}

/**
 * Stands in for the rows when the list is empty, and tells apart the reasons for that: nothing
 * found, a failed request, or an answer still to come.
 */
function NoPeers() {
  const { t } = useTranslator();
  const { state, error } = useTransferStore(({ peers }) => peers);
  // The notice above the page has said why there is no list.
  const isSignedOut = useTransferStore(({ status }) => status?.reason === 'signed_out');
  const hasOwnServer = useAppStore(({ appInfo }) => appInfo.hasOwnServer);
  // Being signed out is tested before the error. A request that failed while signed out, with
  // state 'error' and reason 'signed_out', therefore shows the empty state and not PeersFailure.
  if (state === 'ready' || isSignedOut) {
    const body = t(hasOwnServer ? 'transfer.peers.ownServer' : 'transfer.peers.emptyBody');
    return <EmptyState icon={<Laptop />} title={t('transfer.peers.empty')} body={body} />;
  }
  if (state === 'error') {
    return (
      <div className="p-3">
        <PeersFailure error={error} />
      </div>
    );
  }
  // What remains is 'idle' and 'loading', so the placeholder rows also show before the first
  // request has started.
  return (
    <div>
      <LoadingRows />
      <span className="sr-only">{t('transfer.peers.loading')}</span>
    </div>
  );
}

/**
 * Looks at the data and not at the state of the request. The store keeps the old peers while it
 * reloads and when that fails, so the rows stay in place, and NoPeers reports an error only if
 * there is no peer to show.
 */
export function TransferPeersSection({ canSend }: { canSend: boolean }) {
  const { t } = useTranslator();
  const peers = useTransferStore((store) => store.peers.data);
  return (
    <SettingsSection
      title={t('transfer.peers.title')}
      description={t('transfer.peers.body')}
      action={<ReloadPeersButton />}
    >
      {peers.length === 0 ? (
        <NoPeers />
      ) : (
        peers.map((peer) => <TransferPeerRow key={peer.desktopClientId} peer={peer} canSend={canSend} />)
      )}
    </SettingsSection>
  );
}
