// A complete dialog in one piece, for screens that keep their own open state. It lies above the large dialogs.
import { Dialog } from 'radix-ui';
import type { ReactNode } from 'react';
import { cn } from '../controls/class-names';
import { useBoxEntry } from './box-ready';
import {
  DIALOG_BOX_CLASS,
  DIALOG_SCRIM_CLASS,
  DialogCloseButton,
  type DialogContentProps,
  DialogRoot,
  ignoreFadingLayer,
  useFocusReturn,
} from './dialog';

const WIDTHS = { sm: 'w-[440px]', md: 'w-[560px]', lg: 'w-[680px]' } as const;
const PLACES = {
  center: 'top-16 bottom-6 my-auto max-h-[calc(100vh-88px)]',
  top: 'top-[max(56px,6vh)] max-h-[calc(100vh-24px-max(56px,6vh))]',
} as const;

export type ModalDialogProps = {
  open: boolean;
  onOpenChange: (isOpen: boolean) => void;
  size?: keyof typeof WIDTHS;
  /** False: only its own buttons close it. */
  dismissible?: boolean;
  /** Of the button in its corner. */
  closeLabel?: string;
  placement?: keyof typeof PLACES;
  /** With a `DialogTitle` among them. */
  children: ReactNode;
  className?: string;
  onOpenAutoFocus?: DialogContentProps['onOpenAutoFocus'];
  testId?: string;
};

export const ModalDialog = ({ open, onOpenChange, ...box }: ModalDialogProps) => (
  <DialogRoot open={open} onOpenChange={onOpenChange}>
    <Dialog.Portal>
      <Dialog.Overlay className={cn(DIALOG_SCRIM_CLASS, 'z-52 backdrop-blur-scrim [[role=dialog]~&]:z-52')} />
      <ModalBox {...box} />
    </Dialog.Portal>
  </DialogRoot>
);

const ignore = (event: Event) => event.preventDefault();

function ModalBox({
  size = 'md',
  dismissible = true,
  closeLabel,
  placement = 'center',
  children,
  className,
  onOpenAutoFocus,
  testId,
  ...fromPortal
}: Omit<ModalDialogProps, 'open' | 'onOpenChange'>) {
  const stayOpen = { onEscapeKeyDown: ignore, onPointerDownOutside: ignore, onInteractOutside: ignore };
  return (
    <Dialog.Content
      {...fromPortal}
      data-testid={testId}
      className={cn(
        useBoxEntry(),
        DIALOG_BOX_CLASS,
        'z-53 max-w-[calc(100vw-48px)]',
        WIDTHS[size],
        PLACES[placement],
        className,
      )}
      onPointerDownOutside={ignoreFadingLayer}
      {...useFocusReturn({ onOpenAutoFocus })}
      {...(!dismissible && stayOpen)}
    >
      {children}
      {dismissible && <DialogCloseButton label={closeLabel} />}
    </Dialog.Content>
  );
}
