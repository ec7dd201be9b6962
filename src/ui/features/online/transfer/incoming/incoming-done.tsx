// The services that an import has brought.
import { CircleCheck, LockKeyhole } from 'lucide-react';
import { Button } from '../../../../kit/controls/button';
import { ServiceIcon } from '../../../../kit/icons/service-icon';
import { openNewService } from '../../../../logic/actions/services';
import { closeSettings } from '../../../../logic/dialogs/dialog-store';
import { useAppStore } from '../../../../state/store/app-store';
import { useTranslator } from '../../../../texts/ui-translator';
import { protectService } from '../../../privacy/lock/protect-service';
import { closeTransferReview, useTransferStore } from '../transfer-store';
import { IncomingFrame } from './incoming-frame';
import { orderByNames } from './review-rules';

/**
 * Lists the services that an import has added, with buttons to open or lock them. No ids of new
 * services are passed in: they are worked out by comparing the ids remembered in `beforeImport`
 * with the services now in the store, while `names` serves for the order and as a fallback for the
 * count. Opening one first closes the review and the settings, so that neither stays in front of
 * it.
 */
function open(serviceId: string) {
  closeTransferReview();
  closeSettings(); // the review may have been opened from there
  void openNewService(serviceId);
}

export function IncomingDone({ id, names }: { id: string; names: readonly string[] }) {
  const { t, tp } = useTranslator();
  const canLock = useAppStore(({ lock }) => lock.configured);
  // Undefined when no ids were remembered for this transfer. Then nothing can be told apart as
  // new, `imported` is empty and the list hides itself.
  const idsBefore = useTransferStore(({ beforeImport }) => beforeImport[id]);
  const imported = orderByNames(
    idsBefore,
    useAppStore((app) => app.services),
    names,
  );
  // The count in the description falls back in steps: three services found give 3, none found but
  // two names give 2, and neither gives 1.
  return (
    <IncomingFrame
      tone="success"
      icon={<CircleCheck />}
      title={t('transfer.incoming.doneTitle')}
      description={tp('transfer.incoming.doneBody', imported.length || names.length || 1)}
    >
      <ul className="divide-y divide-line rounded-lg border border-line empty:hidden">
        {imported.map((service) => {
          const { name } = service;
          return (
            <li key={service.id} className="flex items-center gap-3 px-3.5 py-2.5">
              <ServiceIcon type={service.type} name={name} icon={service.iconDataUrl} size={24} />
              <span className="min-w-0 flex-1 truncate font-medium text-body-sm">{name}</span>
              {canLock && (
                <Button
                  variant="ghost"
                  size="icon-sm"
                  aria-label={t('transfer.incoming.lockService', { name })}
                  onClick={() => void protectService(service)}
                >
                  <LockKeyhole aria-hidden />
                </Button>
              )}
              <Button size="sm" className="max-w-60" onClick={() => open(service.id)}>
                <span className="truncate">{t('transfer.incoming.open', { name })}</span>
              </Button>
            </li>
          );
        })}
      </ul>
      <p className="text-caption text-muted">{t('transfer.incoming.doneNote')}</p>
    </IncomingFrame>
  );
}
