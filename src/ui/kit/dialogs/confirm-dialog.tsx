// "Are you sure?": a question, its consequences and two buttons. It lies above every other dialog.
import { AlertDialog } from 'radix-ui';
import { type ReactNode, useState } from 'react';
import { OVERLAY_LINGER_MS, useOverlayLease } from '../../logic/view-host/overlay';
import { useTranslator } from '../../texts/ui-translator';
import { Button } from '../controls/button';
import { cn } from '../controls/class-names';
import { Spinner } from '../controls/spinner';
import { useBoxEntry } from './box-ready';
import {
  DIALOG_BOX_CLASS,
  DIALOG_SCRIM_CLASS,
  DialogBody,
  DialogFooter,
  useFocusReturn,
  useOpeningKey,
} from './dialog';

export type ConfirmDialogProps = {
  open: boolean;
  onOpenChange: (isOpen: boolean) => void;
  title: ReactNode;
  description?: ReactNode;
  confirmLabel: string;
  tone?: 'danger' | 'primary';
  /** The dialog closes after it, unless it answers false. */
  onConfirm: () => unknown;
  children?: ReactNode;
  /**
   * Blocks only the confirming button, for example until something in `children` is filled in;
   * cancelling still works.
   */
  confirmDisabled?: boolean;
  size?: 'sm' | 'md';
  testId?: string;
};

export function ConfirmDialog({ open, onOpenChange, onConfirm, size = 'sm', testId, ...content }: ConfirmDialogProps) {
  const [isBusy, setIsBusy] = useState(false);
  // Called here and not in `Box`, which is mounted only along with the dialog: this component is
  // still there when `open` turns false, so the hook sees the change.
  useOverlayLease(open, 'blur', OVERLAY_LINGER_MS);

  /** An error of `onConfirm` leaves the dialog open and goes on to the page's error reports. */
  async function confirm() {
    // Disables both buttons and blocks closing until the answer is there, so a second click cannot
    // start `onConfirm` again.
    setIsBusy(true);
    try {
      // Only a strict `false` keeps the dialog open; undefined, null or 0 close it. `await` lets
      // `onConfirm` be synchronous as well. If it throws, this line is left before closing.
      if ((await onConfirm()) !== false) onOpenChange(false);
    } finally {
      // Runs after an error too; otherwise the dialog that stays open could be neither confirmed
      // nor cancelled.
      setIsBusy(false);
    }
  }

  // While busy, the kit's wishes to close, such as by Escape, are dropped. `confirm` calls the
  // owner's `onOpenChange` directly and so gets past that block, although `isBusy` is still true
  // at that point.
  return (
    <AlertDialog.Root key={useOpeningKey(open)} open={open} onOpenChange={(next) => !isBusy && onOpenChange(next)}>
      <AlertDialog.Portal>
        <AlertDialog.Overlay className={cn(DIALOG_SCRIM_CLASS, 'z-54 [[role=dialog]~&]:z-54')} />
        <Box size={size} testId={testId} isBusy={isBusy} confirm={confirm} {...content} />
      </AlertDialog.Portal>
    </AlertDialog.Root>
  );
}

/**
 * `onConfirm` is left out on purpose: the box gets the wrapped `confirm`, which handles the busy
 * state and the closing.
 */
type BoxProps = Omit<ConfirmDialogProps, 'open' | 'onOpenChange' | 'onConfirm'> & {
  isBusy: boolean;
  confirm: () => Promise<void>;
};

/**
 * Every declared prop is taken out by name, so `fromPortal` holds only what the kit's portal adds
 * to its direct child, and that has to reach the content element. As a component of its own, the
 * box also runs its entry and focus hooks only while it is mounted.
 */
function Box({
  title,
  description,
  confirmLabel,
  tone = 'danger',
  children,
  confirmDisabled = false,
  size,
  testId,
  isBusy,
  confirm,
  ...fromPortal
}: BoxProps) {
  const { t } = useTranslator();
  return (
    <AlertDialog.Content
      {...fromPortal}
      data-testid={testId}
      className={cn(
        useBoxEntry(),
        DIALOG_BOX_CLASS,
        'top-16 bottom-6 z-55 my-auto max-h-[calc(100vh-88px)] max-w-[calc(100vw-48px)]',
        size === 'md' ? 'w-[520px]' : 'w-[440px]',
      )}
      {...useFocusReturn({})}
    >
      <DialogBody className="pt-5">
        <AlertDialog.Title className="font-semibold text-title">{title}</AlertDialog.Title>
        {description && (
          <AlertDialog.Description className="mt-1.5 text-body-sm text-muted">{description}</AlertDialog.Description>
        )}
        {children && <div className="mt-4">{children}</div>}
      </DialogBody>
      <DialogFooter>
        <AlertDialog.Cancel asChild>
          <Button disabled={isBusy}>{t('common.cancel')}</Button>
        </AlertDialog.Cancel>
        <Button
          variant={tone === 'danger' ? 'danger' : 'primary'}
          disabled={isBusy || confirmDisabled}
          aria-busy={isBusy}
          onClick={confirm}
        >
          {isBusy && <Spinner />}
          {confirmLabel}
        </Button>
      </DialogFooter>
    </AlertDialog.Content>
  );
}
