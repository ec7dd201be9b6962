// Stands in the place of a service that is on its way to another computer.
import { ArrowLeftRight } from 'lucide-react';
import type { ServiceInstance } from '../../../../shared/services/service';
import { Button } from '../../../kit/controls/button';
import { StatePanel } from '../../../kit/controls/state-panel';
import { ServiceVisual } from '../../../kit/icons/service-visual';
import { openSettingsAt } from '../../../logic/settings-focus/settings-focus';
import { useAppStore } from '../../../state/store/app-store';
import { useTranslator } from '../../../texts/ui-translator';
import { CancelTransferButton } from './pieces/cancel-button';
import { TransferPhaseProgress } from './pieces/phase-progress';
import { useTransferStore } from './transfer-store';

/**
 * Joins two stores by key: the app state holds a transfer mark for the service, and the mark's key
 * finds the matching outgoing transfer in the transfer store. The mark alone decides between the
 * copy and the move wording, while the transfer supplies the peer's name, the phase and the cancel
 * button. Until a transfer matches, the screen names an unknown peer, shows the phase 'preparing'
 * and offers no way to cancel.
 */
export function MovingScreen({ service }: { service: ServiceInstance }) {
  const { t } = useTranslator();
  const mark = useAppStore(({ states }) => states[service.id]?.transfer);
  // Without a mark the key is undefined, which equals no transfer's id, so the result is undefined
  // as well.
  const transfer = useTransferStore(({ status }) => status?.outgoing.find(({ localId }) => localId === mark?.key));
  const kind = mark?.mode === 'copy' ? 'Copy' : 'Move';
  return (
    <StatePanel
      visual={<ServiceVisual service={service} badge={<ArrowLeftRight />} badgeColor="#0e7490" />}
      title={t(`transfer.moving.title${kind}`, { name: service.name })}
      body={t(`transfer.moving.body${kind}`, { peer: transfer?.to.name ?? t('transfer.moving.peerUnknown') })}
      status={
        <TransferPhaseProgress phase={transfer?.phase ?? 'preparing'} transferKey={mark?.key ?? ''} className="w-72" />
      }
      action={
        <>
          {transfer && <CancelTransferButton transfer={transfer} label={t('transfer.moving.cancel')} size="md" />}
          <Button variant="ghost" onClick={() => openSettingsAt('transfer', undefined, { tab: 'devices' })}>
            {t('transfer.moving.details')}
          </Button>
        </>
      }
    />
  );
}
