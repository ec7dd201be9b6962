// Shows the code of a new group. It is never shown again, so the dialog stays until the user has saved it.
import { useState } from 'react';
import { Button } from '../../../../kit/controls/button';
import { Callout } from '../../../../kit/controls/callout';
import { LabelledCheckbox } from '../../../../kit/controls/checkbox';
import { DialogBody, DialogDescription, DialogFooter, DialogHeader, DialogTitle } from '../../../../kit/dialogs/dialog';
import { ModalDialog } from '../../../../kit/dialogs/modal-dialog';
import { CopyButton } from '../../../../kit/settings-widgets/copy-button';
import { useTranslator } from '../../../../texts/ui-translator';

export function SyncCodeDialog({ code, onDone }: { code: string; onDone: () => void }) {
  const { t } = useTranslator();
  const [isSaved, setIsSaved] = useState(false);
  const [prefix, ...groups] = code.split('-');
  return (
    <ModalDialog open onOpenChange={onDone} dismissible={isSaved}>
      <DialogHeader>
        <DialogTitle>{t('sync.code.title')}</DialogTitle>
        <DialogDescription>{t('sync.code.body')}</DialogDescription>
      </DialogHeader>
      <DialogBody className="flex flex-col gap-3">
        <div className="flex flex-col items-center gap-3 rounded-lg border border-line bg-sunken p-4">
          <p
            role="img"
            aria-label={code}
            className="selectable select-all text-center font-mono font-semibold text-[16px]"
          >
            <span className="text-accent-text">{prefix}</span>
            {groups.map((group, place) => (
              <span key={place}>
                <span className="text-subtle">-</span>
                {group}
              </span>
            ))}
          </p>
          <CopyButton text={code} label={t('sync.code.copy')} copiedLabel={t('sync.code.copied')} />
        </div>
        <Callout tone="warning">{t('sync.code.warning')}</Callout>
        <LabelledCheckbox isFramed label={t('sync.code.ack')} checked={isSaved} onChange={setIsSaved} />
      </DialogBody>
      <DialogFooter>
        <Button variant="primary" disabled={!isSaved} onClick={onDone}>
          {t('sync.code.done')}
        </Button>
      </DialogFooter>
    </ModalDialog>
  );
}
