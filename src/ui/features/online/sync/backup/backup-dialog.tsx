// The frame of both backup dialogs: one form, which cannot be left while its request runs.
import type { LucideIcon } from 'lucide-react';
import { type ReactNode, useEffect, useRef } from 'react';
import { Button } from '../../../../kit/controls/button';
import { Callout } from '../../../../kit/controls/callout';
import { Spinner } from '../../../../kit/controls/spinner';
import { DialogBody, DialogFooter } from '../../../../kit/dialogs/dialog';
import { MarkedHeader } from '../../../../kit/dialogs/marked-header';
import { ModalDialog } from '../../../../kit/dialogs/modal-dialog';
import { useTranslator } from '../../../../texts/ui-translator';

/**
 * Gives the backup dialogs a common form, footer and way to report failure. The caller owns the
 * state: it passes `isBusy` and the submit button's texts, and gets `onSubmit` back only when
 * sending is allowed. While busy, the dialog cannot be dismissed and both footer buttons are
 * disabled. `Failure` places an error at the end of the body and uses `IntoView` to scroll it into
 * sight.
 */
export type SubmitButton = {
  label: string;
  busyLabel: string;
  icon?: ReactNode;
  isBlocked?: boolean;
  isDangerous?: boolean;
};

type BackupDialogProps = {
  Icon: LucideIcon;
  title: string;
  description: string;
  isBusy: boolean;
  submit?: SubmitButton;
  /** At the left of the footer. */
  aside?: ReactNode;
  onSubmit: () => void;
  onClose: () => void;
  children: ReactNode;
};

/** A field's own `autoFocus` comes too early here: the settings below still hold the focus then, and take it back. */
function focusPassword(event: Event) {
  const field = (event.target as HTMLElement).querySelector<HTMLElement>('input[type=password]');
  // Without a password field the event is left alone, so the dialog places the focus by its own
  // rule.
  if (!field) return;
  // The dialog's own choice has to be cancelled first, or it would compete with the focus set on
  // the next line.
  event.preventDefault();
  field.focus();
}

export function BackupDialog(props: BackupDialogProps) {
  const { Icon, title, description, isBusy, submit, aside, onSubmit, onClose, children } = props;
  const { t } = useTranslator();
  // Checked in the submit handler as well as on the button, since a form can also be submitted
  // from the keyboard. Without `submit` this is undefined, so a dialog that has no submit button
  // never calls `onSubmit` through its form.
  const canSubmit = submit && !isBusy && !submit.isBlocked;
  return (
    <ModalDialog open onOpenChange={onClose} dismissible={!isBusy} onOpenAutoFocus={focusPassword}>
      <form
        className="flex min-h-0 flex-col"
        onSubmit={(event) => {
          // Stops the browser from sending the form itself, which would load the page anew; it
          // must happen even when submitting is not allowed.
          event.preventDefault();
          if (canSubmit) onSubmit();
        }}
      >
        <MarkedHeader Icon={Icon} title={title} description={description} />
        <DialogBody className="flex flex-col gap-3 pt-1">{children}</DialogBody>
        <DialogFooter>
          {aside}
          <Button disabled={isBusy} onClick={onClose}>
            {t('common.cancel')}
          </Button>
          {submit && (
            <Button type="submit" variant={submit.isDangerous ? 'danger' : 'primary'} disabled={!canSubmit}>
              {isBusy ? <Spinner /> : submit.icon}
              {isBusy ? submit.busyLabel : submit.label}
            </Button>
          )}
        </DialogFooter>
      </form>
    </ModalDialog>
  );
}

/** For what appears at the end of a dialog that may be taller than the window. */
export function IntoView({ children }: { children: ReactNode }) {
  const box = useRef<HTMLDivElement>(null);
  // Runs once, when the box appears. Content that changes later inside a box that stays mounted is
  // not scrolled to again.
  useEffect(() => {
    const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches;
    // 'nearest' moves no further than needed, and not at all when the box is already in full view.
    box.current?.scrollIntoView({ block: 'nearest', behavior: isCalm ? 'instant' : 'smooth' });
  }, []);
  return (
    <div ref={box} className="flex scroll-my-6 flex-col gap-3">
      {children}
    </div>
  );
}

/**
 * Only null hides the message; an empty string would still draw the callout. Going back to null
 * between two attempts unmounts the box, so the next error is scrolled into view again.
 */
export const Failure = ({ title, error }: { title: string; error: string | null }) =>
  error !== null && (
    <IntoView>
      <Callout tone="danger" live title={title}>
        {error}
      </Callout>
    </IntoView>
  );
