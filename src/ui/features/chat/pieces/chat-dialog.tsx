// The frame of every dialog of the chat, and the question "Are you sure?".
import { type ReactNode, useState } from 'react';
import { Button } from '../../../kit/controls/button';
import {
  DialogBody,
  DialogContent,
  type DialogContentProps,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogRoot,
  DialogTitle,
} from '../../../kit/dialogs/dialog';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { useIsShown } from '../store/account-slot';
import { DialogAccountLine } from './account-marks';

/**
 * Frames the chat's dialogs with the account line, a title and optional body and footer, and
 * decides where the focus goes on opening. ChatConfirmDialog builds on that frame and puts
 * TAKES_ENTER on its confirm button unless the action is dangerous; focusAnswer later looks for
 * that mark. The caller owns the open state: the frame only reports a wish to close through
 * onClose.
 */
export type ChatDialogProps = {
  open?: boolean;
  onClose: () => void;
  title: ReactNode;
  description?: ReactNode;
  size?: DialogContentProps['size'];
  placement?: DialogContentProps['placement'];
  children?: ReactNode;
  footer?: ReactNode;
  onOpenAutoFocus?: DialogContentProps['onOpenAutoFocus'];
};

/** For the button that Enter presses in a dialog without a field. Where something gets lost, Enter cancels. */
export const TAKES_ENTER = { 'data-takes-enter': '' };

/**
 * Without a marked button it returns before preventDefault, so the default choice of focus stays
 * in force.
 */
function focusAnswer(event: Event) {
  const answer = (event.currentTarget as Element).querySelector<HTMLElement>('[data-takes-enter]');
  if (!answer) return;
  // The default focusing would otherwise follow and take the focus off the answer again.
  event.preventDefault();
  answer.focus();
}

/**
 * Without a description, aria-describedby is set to undefined on purpose, so that the content does
 * not point at an element that is not rendered.
 */
export const ChatDialog = ({
  open = true,
  onClose,
  title,
  description,
  size = 'sm',
  placement,
  children,
  footer,
  onOpenAutoFocus = focusAnswer,
}: ChatDialogProps) => (
  <DialogRoot open={open} onOpenChange={(isOpen) => !isOpen && onClose()}>
    <DialogContent
      size={size}
      placement={placement}
      onOpenAutoFocus={onOpenAutoFocus}
      {...(!description && { 'aria-describedby': undefined })}
    >
      <DialogHeader>
        <DialogAccountLine />
        <DialogTitle>{title}</DialogTitle>
        {description && <DialogDescription>{description}</DialogDescription>}
      </DialogHeader>
      {children && <DialogBody className="flex flex-col gap-4 pt-1">{children}</DialogBody>}
      {footer && <DialogFooter>{footer}</DialogFooter>}
    </DialogContent>
  </DialogRoot>
);

export type ChatConfirmDialogProps = {
  title: ReactNode;
  body: ReactNode;
  confirmLabel: string;
  danger?: boolean;
  onClose: () => void;
  /** Tells of its own failures: the dialog closes either way. */
  onConfirm: () => unknown;
};

export function ChatConfirmDialog({
  title,
  body,
  confirmLabel,
  danger = false,
  onClose,
  onConfirm,
}: ChatConfirmDialogProps) {
  const { t } = useHvChatTranslator();
  const [isBusy, setIsBusy] = useState(false);
  const isShown = useIsShown();

  async function confirm() {
    setIsBusy(true);
    try {
      // Awaiting a plain value works as well, so onConfirm may be synchronous.
      await onConfirm();
    } finally {
      setIsBusy(false);
      // Cancel stays enabled during the wait and may already have called onClose, hence the
      // question first. Being in the finally block, this also runs when onConfirm throws.
      if (isShown()) onClose();
    }
  }

  return (
    <ChatDialog
      onClose={onClose}
      title={title}
      footer={
        <>
          <Button onClick={onClose}>{t('common.cancel')}</Button>
          <Button
            variant={danger ? 'danger' : 'primary'}
            disabled={isBusy}
            onClick={confirm}
            {...(!danger && TAKES_ENTER)}
          >
            {confirmLabel}
          </Button>
        </>
      }
    >
      <p className="text-body-sm text-muted">{body}</p>
    </ChatDialog>
  );
}
