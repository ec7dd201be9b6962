// Sends a service from its menu and from the palette.
import { ArrowDownToLine, ArrowLeftRight } from 'lucide-react';
import type { ServiceInstance } from '../../../../shared/services/service';
import { MenuItem } from '../../../kit/controls/menu';
import type { PaletteEntry } from '../../../logic/model/palette-entry';
import { useAppStore } from '../../../state/store/app-store';
import { selectActiveService } from '../../../state/store/selectors';
import { useTranslator } from '../../../texts/ui-translator';
import { readyIncomingTransfers, transferServiceState } from './transfer-rules';
import { openTransferReview, openTransferSend, useTransferStore } from './transfer-store';

const TRANSFER_PALETTE_KEYWORDS = [
  'transfer',
  'pindah',
  'pindahkan',
  'salin',
  'sesi',
  'session',
  'move',
  'copy',
  'pc',
  'laptop',
];

/**
 * Hides the commands while the app is locked or when transfers are not implemented. Other reasons,
 * such as 'signed_out', leave them in place, and so does a status that has not been loaded. Both
 * stores are read before the lock is tested, which keeps the order of the hooks the same in every
 * render.
 */
function useIsOffered() {
  const isLocked = useAppStore(({ lock }) => lock.locked);
  return useTransferStore(({ status }) => status?.reason !== 'not_implemented') && !isLocked;
}

/**
 * A service that cannot be sent now keeps its entry, but disabled and with a hint that says
 * whether it is busy or locked.
 */
export function TransferMenuItem({ service: { id } }: { service: ServiceInstance }) {
  const { t } = useTranslator();
  const state = useAppStore((app) => transferServiceState(app, id));
  // The check is a hook as well, so it has to come after the other hooks and before the return,
  // not inside a branch.
  if (!useIsOffered()) return null;
  return (
    <MenuItem
      icon={<ArrowLeftRight aria-hidden />}
      hint={state !== 'ok' && t(state === 'busy' ? 'transfer.send.busy' : 'transfer.menuLocked')}
      disabled={state !== 'ok'}
      onSelect={() => openTransferSend({ serviceIds: [id] })}
    >
      {t('transfer.menuSend')}
    </MenuItem>
  );
}

export function useTransferPaletteCommands(): readonly PaletteEntry[] {
  const { t } = useTranslator();
  // Yields the active service only if it can be sent at once. With Payroll active the label ends
  // in "· Payroll" and the dialog opens with it chosen; if it is locked or busy, the command stays
  // but starts without a service.
  const service = useAppStore((app) => {
    const active = selectActiveService(app);
    return active && transferServiceState(app, active.id) === 'ok' ? active : null;
  });
  const hasReady = useTransferStore(({ incoming }) => readyIncomingTransfers(incoming).length > 0);
  if (!useIsOffered()) return [];

  const [sendText, reviewText] = [t('transfer.paletteSend'), t('transfer.paletteReview')];
  const send = {
    group: 'actions',
    value: 'transfer:send',
    label: service ? `${sendText} · ${service.name}` : sendText,
    keywords: [sendText, ...TRANSFER_PALETTE_KEYWORDS],
    icon: <ArrowLeftRight />,
    onSelect: () => openTransferSend({ serviceIds: service ? [service.id] : [] }),
  };
  const review = {
    group: 'actions',
    value: 'transfer:review',
    label: reviewText,
    keywords: [reviewText, ...TRANSFER_PALETTE_KEYWORDS],
    icon: <ArrowDownToLine />,
    // Without an id the store picks the first transfer that is ready, the same rule by which
    // `hasReady` lets this command appear.
    onSelect: () => openTransferReview(),
  };
  return hasReady ? [send, review] : [send];
}
