// Asks what to send, where to, and whether it also stays here.
import { useEffect, useState } from 'react';
import {
  MAX_TRANSFER_SERVICES,
  parseTransferError,
  warningsForServiceType,
} from '../../../../../shared/online/transfer-contract';
import {
  type ServiceWarning,
  TRANSFER_MODES,
  type TransferMode,
  type TransferPeer,
} from '../../../../../shared/online/transfer-status';
import { Button } from '../../../../kit/controls/button';
import { Callout } from '../../../../kit/controls/callout';
import { LabelledCheckbox } from '../../../../kit/controls/checkbox';
import { RadioCards } from '../../../../kit/controls/radio-cards';
import { Spinner } from '../../../../kit/controls/spinner';
import { DialogBody, DialogDescription, DialogFooter, DialogHeader, DialogTitle } from '../../../../kit/dialogs/dialog';
import { ModalDialog } from '../../../../kit/dialogs/modal-dialog';
import { StatusBadge } from '../../../../kit/icons/status-badge';
import { toast } from '../../../../logic/toasts/toast-queue';
import { useAppStore } from '../../../../state/store/app-store';
import { useTranslator } from '../../../../texts/ui-translator';
import { DialogSection } from '../pieces/dialog-section';
import { ReloadPeersButton } from '../pieces/peer-pieces';
import { TransferWarnings } from '../pieces/warnings';
import { errorText } from '../transfer-rules';
import { closeTransferSend, loadTransferPeers, sendTransfer, useTransferStore } from '../transfer-store';
import { SEND_TOAST_ID } from '../transfer-toasts';
import { canReceive, DestinationPicker, transferPeerChoice } from './destination-picker';
import { ServicePicker } from './service-picker';

/**
 * Collects the services, the destination and the mode, then hands them to the transfer store. The
 * form keeps what the user picked as local state and derives the rest on each render from the live
 * services, network profiles and peers, so the selection, the receiver and the warnings follow
 * changes in the stores. Sending closes the dialog on success; on failure the form stays open with
 * its choices and shows the error above the footer. The outer dialog feeds it from the store's
 * send request and starts it afresh for each new one.
 */
function SendForm({ serviceIds, target }: { serviceIds: readonly string[]; target: string | null }) {
  const { t, tp } = useTranslator();
  const services = useAppStore((app) => app.services);
  const profiles = useAppStore((app) => app.networkProfiles);
  const peers = useTransferStore((store) => store.peers.data);
  // Any reason blocks the submit button. Being signed out also hides the destination section,
  // while the rest of the form stays usable.
  const blockReason = useTransferStore(({ status }) => status?.reason);
  // The opening selection is cut to the limit here; after that the picker keeps to it by disabling
  // further boxes.
  const [ticked, setTicked] = useState<readonly string[]>(serviceIds.slice(0, MAX_TRANSFER_SERVICES));
  // Null means that nobody has chosen yet, which leaves room for a sole possible receiver to be
  // taken.
  const [chosenId, setChosenId] = useState(target);
  const [mode, setMode] = useState<TransferMode>('move');
  const [includesSecrets, setIncludesSecrets] = useState(false);
  const [isSending, setIsSending] = useState(false);
  const [error, setError] = useState<unknown>(null);
  useEffect(() => void loadTransferPeers(), []);

  // Filtering the live services drops ticked ids whose service is gone, and puts the rest in the
  // app's order. Everything below, the request included, uses this list instead of `ticked`.
  const selected = services.filter(({ id }) => ticked.includes(id));
  const selectedIds = selected.map(({ id }) => id);
  const destination = transferPeerChoice(chosenId, peers);
  // The destination may be a peer that cannot receive, kept so that the picker can explain why.
  // Only this narrowed value enables and names the submit button.
  const receiver = destination && canReceive(destination) ? destination : null;
  // True when a selected service uses a network profile that holds a password or a WireGuard
  // config. Profiles that no selected service uses do not count.
  const needsSecrets = profiles.some(
    ({ id, hasPassword, hasWireguardConfig }) =>
      (hasPassword || hasWireguardConfig) && selected.some(({ networkProfileId }) => networkProfileId === id),
  );
  // Two services of one type repeat their codes here, which does no harm because
  // `TransferWarnings` merges them. `flatMap` builds a new array on each render, so the push below
  // changes no shared list.
  const warnings: ServiceWarning[] = selected.flatMap(({ type }) => warningsForServiceType(type));
  if (needsSecrets && !includesSecrets) warnings.push('network_secrets_missing');

  // Takes the peer as an argument, so the request and the toast name the same computer even if the
  // list changes while the request is under way.
  async function send({ desktopClientId, name }: TransferPeer) {
    setIsSending(true);
    setError(null);
    setChosenId(desktopClientId); // it stays the one shown, also when its key turns out to have changed
    try {
      // The secrets box can stay ticked after the services that needed it were deselected, because
      // its state outlives the checkbox. Requiring `needsSecrets` as well sends false in that
      // case.
      await sendTransfer({
        serviceIds: selectedIds,
        targetDesktopClientId: desktopClientId,
        mode,
        includeNetworkSecrets: needsSecrets && includesSecrets,
      });
      // The fixed id is what lets the cancel button dismiss this toast later. Both this line and
      // the closing are skipped when the request fails, since the await throws first.
      toast.progress(t('transfer.send.started', { name }), { id: SEND_TOAST_ID });
      closeTransferSend();
    } catch (failure) {
      setError(failure);
      // A fresh list can carry the peer's new key state. Once its pin reads 'changed', the picker
      // shows the danger callout and the receiver becomes null, which locks the submit button.
      if (parseTransferError(failure)?.code === 'peer_key_changed') void loadTransferPeers();
    } finally {
      setIsSending(false);
    }
  }

  return (
    <>
      <DialogHeader>
        <DialogTitle>{t('transfer.send.title')}</DialogTitle>
        <DialogDescription>{t('transfer.send.body')}</DialogDescription>
      </DialogHeader>
      <DialogBody className="flex flex-col gap-4">
        {blockReason && (
          <Callout tone={blockReason === 'secure_storage' ? 'danger' : 'info'}>
            {t(`transfer.unavailable.${blockReason}`)}
          </Callout>
        )}
        <DialogSection
          title={t('transfer.send.services')}
          aside={
            selected.length > 0
              ? tp('transfer.send.selected', selected.length)
              : t('transfer.send.servicesHint', { max: MAX_TRANSFER_SERVICES })
          }
        >
          <ServicePicker selected={selectedIds} onChange={setTicked} />
        </DialogSection>
        {blockReason !== 'signed_out' && (
          <DialogSection title={t('transfer.send.destination')} aside={<ReloadPeersButton />}>
            <DestinationPicker destination={destination} onChoose={setChosenId} />
          </DialogSection>
        )}
        <DialogSection title={t('transfer.send.mode')}>
          <RadioCards
            ariaLabel={t('transfer.send.mode')}
            columns={2}
            value={mode}
            onChange={setMode}
            options={TRANSFER_MODES.map((value) => ({
              value,
              title: t(`transfer.send.${value}Title`),
              description: t(`transfer.send.${value}Body`),
              badge: value === 'move' && <StatusBadge tone="accent">{t('transfer.send.recommended')}</StatusBadge>,
            }))}
          />
        </DialogSection>
        {needsSecrets && (
          <LabelledCheckbox
            isFramed
            label={t('transfer.send.secrets')}
            hint={t('transfer.send.secretsBody')}
            checked={includesSecrets}
            onChange={setIncludesSecrets}
          />
        )}
        <TransferWarnings warnings={warnings} mode={mode} withSync="syncSender" />
      </DialogBody>
      {error !== null && (
        <Callout tone="danger" live className="mx-6 mb-4 shrink-0">
          {errorText(t, error)}
        </Callout>
      )}
      <DialogFooter>
        <Button onClick={closeTransferSend}>{t('common.cancel')}</Button>
        <Button
          variant="primary"
          disabled={isSending || Boolean(blockReason) || selected.length === 0 || !receiver}
          onClick={() => receiver && void send(receiver)}
        >
          {isSending && <Spinner />}
          {isSending
            ? t('transfer.send.sending')
            : receiver
              ? t('transfer.send.submitTo', { name: receiver.name })
              : t('transfer.send.submit')}
        </Button>
      </DialogFooter>
    </>
  );
}

export function SendDialog() {
  // The nonce serves as the form's key. React reads initial state only on mount, so without a new
  // key a later request would keep the old ticks, target and error.
  const { open, serviceIds, target, nonce } = useTransferStore(({ send }) => send);
  return (
    <ModalDialog open={open} onOpenChange={closeTransferSend} size="lg" placement="top" testId="transfer-send">
      <SendForm key={nonce} serviceIds={serviceIds} target={target} />
    </ModalDialog>
  );
}
