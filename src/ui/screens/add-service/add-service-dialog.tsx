// The dialog that adds one service: pick it in the catalog, name it, use it.
import { useEffect, useRef, useState } from 'react';
import type { PublicCatalogEntry } from '../../../shared/services/catalog';
import type { AddServiceInput } from '../../../shared/services/service';
import { DialogContent, DialogRoot } from '../../kit/dialogs/dialog';
import { addService, openNewService } from '../../logic/actions/services';
import {
  closeAddService,
  dialogInput,
  isStillOpen,
  useDialogOpening,
  useIsDialogOpen,
} from '../../logic/dialogs/dialog-store';
import { keepHalfFilled } from '../../logic/dialogs/unsaved-form';
import { normalizeServiceUrl } from '../../logic/model/service-address';
import { toast } from '../../logic/toasts/toast-queue';
import { useAppStore } from '../../state/store/app-store';
import { getTranslator } from '../../texts/ui-translator';
import { CatalogPicker } from './catalog-picker';
import { ConfigureStep } from './configure-step';

// Keeps its height while the catalog is filtered.
const PICKER_SIZE = 'h-[min(818px,100vh-90px)] w-[min(1120px,100vw-48px)] min-[900px]:w-[min(1120px,100vw-96px)]';

export function AddServiceDialog() {
  const open = useIsDialogOpen('addService');
  const opening = useDialogOpening('addService');
  return (
    <DialogRoot open={open} onOpenChange={(isOpen) => !isOpen && closeAddService()}>
      <AddServiceBox key={opening} />
    </DialogRoot>
  );
}

const focusFirstField = (box: HTMLElement | null) => box?.querySelector<HTMLElement>('[data-autofocus]')?.focus();

function AddServiceBox() {
  const opening = useDialogOpening('addService');
  const [entry, setEntry] = useState<PublicCatalogEntry | undefined>(() =>
    useAppStore.getState().catalog.find(({ id }) => id === dialogInput('addService')?.preset),
  );
  const [typedAddress, setTypedAddress] = useState('');
  const box = useRef<HTMLDivElement>(null);

  function pick(picked: PublicCatalogEntry, typed = '') {
    setTypedAddress(normalizeServiceUrl(typed).ok ? typed.trim() : '');
    setEntry(picked);
  }

  // The kit gives the focus when the dialog opens; here it follows from step to step.
  const focusedStep = useRef(entry);
  useEffect(() => {
    if (focusedStep.current !== entry) focusFirstField(box.current);
    focusedStep.current = entry;
  }, [entry]);

  /** The user may have closed this form meanwhile, and opened another: that one is left alone. */
  async function submit(input: AddServiceInput) {
    const service = await addService(input);
    if (!service) return;
    toast.success(getTranslator().t('addService.added', { name: service.name }));
    if (!isStillOpen('addService', opening)) return;
    closeAddService();
    await openNewService(service.id);
  }

  return (
    <DialogContent
      ref={box}
      size="lg"
      className={entry ? undefined : PICKER_SIZE}
      data-testid="add-service"
      onInteractOutside={keepHalfFilled('addService')}
      onEscapeKeyDown={keepHalfFilled('addService')}
      onOpenAutoFocus={(event) => {
        event.preventDefault();
        focusFirstField(box.current);
      }}
    >
      {entry ? (
        <ConfigureStep
          key={entry.id}
          entry={entry}
          typedAddress={typedAddress}
          onSubmit={submit}
          onBack={() => setEntry(undefined)}
        />
      ) : (
        <CatalogPicker onPick={pick} />
      )}
    </DialogContent>
  );
}
