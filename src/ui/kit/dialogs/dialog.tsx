// The frame of the large dialogs:
//   <DialogRoot open onOpenChange>
//     <DialogContent size="md">
//       <DialogHeader><DialogTitle/><DialogDescription/></DialogHeader> <DialogBody/> <DialogFooter/>
import { X } from 'lucide-react';
import { Dialog } from 'radix-ui';
import { type ComponentProps, type ReactNode, useEffect, useRef, useState } from 'react';
import { noteDeafLayer } from '../../logic/view-host/layers';
import { OVERLAY_LINGER_MS, useOverlayLease } from '../../logic/view-host/overlay';
import { useTranslator } from '../../texts/ui-translator';
import { Button } from '../controls/button';
import { cn } from '../controls/class-names';
import { holdEarlyPresses } from '../controls/early-presses';
import { useBoxEntry } from './box-ready';
import { beforeMenu, isFocusFree, returnDialogFocus } from './focus-return';

/** Leaves the title bar free. Fading away, it lets clicks through. A second dialog's scrim also dims the first one. */
export const DIALOG_SCRIM_CLASS = cn(
  'fixed inset-x-0 top-titlebar bottom-0 z-40 animate-fade-in bg-scrim',
  'data-[state=closed]:pointer-events-none! data-[state=closed]:animate-fade-out',
  '[[role=dialog]~&]:z-50',
);

/**
 * Centred by its margins, not by a transform, which would blur the text on odd widths. In a low window all but the buttons
 * scrolls: between a head and a foot that stay, one line would be left.
 */
export const DIALOG_BOX_CLASS = cn(
  'fixed inset-x-0 z-50 mx-auto flex h-fit flex-col overflow-hidden rounded-xl bg-surface text-foreground shadow-dialog outline-none low:overflow-auto',
  'data-[state=closed]:animate-dialog-out',
);

const WIDTHS = { sm: 'w-[420px]', md: 'w-[560px]', lg: 'w-[760px]', xl: 'w-[880px]' } as const;
const PLACES = {
  center: 'top-16 bottom-6 my-auto max-h-[calc(100vh-88px)]',
  top: 'top-[max(64px,11vh)] max-h-[calc(100vh-24px-max(64px,11vh))]',
} as const;

/**
 * For the root of a dialog: opened again while it still fades away, it is another one. The old box would not take the
 * cursor once more, and would take the click that has just opened it for one beside it.
 */
export function useOpeningKey(isOpen: boolean): number {
  const [latest, setLatest] = useState({ isOpen, opening: 0 });
  if (isOpen !== latest.isOpen) setLatest({ isOpen, opening: latest.opening + Number(isOpen) });
  return latest.opening;
}

export type DialogRootProps = { open: boolean; onOpenChange: (isOpen: boolean) => void; children: ReactNode };

export function DialogRoot({ open, onOpenChange, children }: DialogRootProps) {
  useOverlayLease(open, 'blur', OVERLAY_LINGER_MS);

  /** Some fields save when they are left, which they would not notice once they are gone. */
  function change(next: boolean) {
    if (!next && document.activeElement instanceof HTMLElement) document.activeElement.blur();
    onOpenChange(next);
  }

  return (
    <Dialog.Root key={useOpeningKey(open)} open={open} onOpenChange={change}>
      {children}
    </Dialog.Root>
  );
}

export type DialogContentProps = ComponentProps<typeof Dialog.Content> & {
  size?: keyof typeof WIDTHS;
  placement?: keyof typeof PLACES;
  hideClose?: boolean;
};

/**
 * A dialog that fades away above this one still takes a quick press, and so does the whole document while one theme
 * fades into the other. That is no press beside this one.
 */
export function ignoreFadingLayer(event: Event) {
  if ((event.target as Element).closest('body > [data-state=closed], :active-view-transition')) event.preventDefault();
}

export const DialogContent = (props: DialogContentProps) => (
  <Dialog.Portal>
    <Dialog.Overlay className={DIALOG_SCRIM_CLASS} />
    <DialogBox {...props} />
  </Dialog.Portal>
);

/** For a dialog that opens by itself: whoever is typing just then presses no button. */
export function focusBox(event: Event) {
  event.preventDefault();
  (event.currentTarget as HTMLElement).focus();
}

/** The kit gives a dialog its cursor, and only with the next rendering an ear for the Escape key. */
function useDeafMoment() {
  const [openings, setOpenings] = useState(0);
  const end = useRef(() => {});
  // The moment ends with the rendering that it asks for.
  useEffect(() => () => end.current(), [openings]);
  return () => {
    end.current = noteDeafLayer();
    setOpenings((count) => count + 1);
  };
}

/**
 * Gives the focus back to what had it when this dialog opened. Not once the box has faded away: the next key is meant for
 * what had the cursor before.
 */
export function useFocusReturn({
  onOpenAutoFocus,
  onCloseAutoFocus,
}: Pick<DialogContentProps, 'onOpenAutoFocus' | 'onCloseAutoFocus'>) {
  const giveBack = useRef<() => boolean>(() => false);
  const beginDeafMoment = useDeafMoment();
  return {
    onOpenAutoFocus(event: Event) {
      beginDeafMoment();
      const box = event.currentTarget as HTMLElement;
      const opener = beforeMenu(document.activeElement);
      let hasReturned: boolean | null = null;
      const giveBackOnce = () => {
        hasReturned ??= isFocusFree(box) && returnDialogFocus(opener);
        return hasReturned;
      };
      giveBack.current = giveBackOnce;
      const watcher = new MutationObserver(() => box.dataset['state'] === 'closed' && giveBackOnce());
      watcher.observe(box, { attributeFilter: ['data-state'] });
      onOpenAutoFocus?.(event);
    },
    onCloseAutoFocus(event: Event) {
      onCloseAutoFocus?.(event);
      // Some dialogs are taken away without having been closed.
      if (!event.defaultPrevented && giveBack.current()) event.preventDefault();
    },
  };
}

function DialogBox({
  size = 'md',
  placement = 'center',
  hideClose = false,
  className,
  children,
  onOpenAutoFocus,
  onCloseAutoFocus,
  ...rest
}: DialogContentProps) {
  return (
    <Dialog.Content
      className={cn(
        useBoxEntry(),
        DIALOG_BOX_CLASS,
        WIDTHS[size],
        'max-w-[calc(100vw-48px)]',
        PLACES[placement],
        className,
      )}
      onPointerDownOutside={ignoreFadingLayer}
      {...useFocusReturn({ onOpenAutoFocus, onCloseAutoFocus })}
      {...rest}
    >
      {children}
      {!hideClose && <DialogCloseButton />}
    </Dialog.Content>
  );
}

export function DialogCloseButton({ label }: { label?: string }) {
  const { t } = useTranslator();
  return (
    <Dialog.Close asChild>
      <Button
        variant="ghost"
        size="icon-sm"
        aria-label={label ?? t('a11y.closeDialog')}
        className="pointer-events-auto absolute top-3.5 right-3.5" // a double click ends here, while the dialog fades
      >
        <X aria-hidden />
      </Button>
    </Dialog.Close>
  );
}

export const DialogHeader = ({ className, ...rest }: ComponentProps<'header'>) => (
  <header className={cn('shrink-0 px-6 pt-5 pr-14 pb-4', className)} {...rest} />
);

export const DialogTitle = ({ className, ...rest }: ComponentProps<typeof Dialog.Title>) => (
  <Dialog.Title className={cn('font-semibold text-title', className)} {...rest} />
);

export const DialogDescription = ({ className, ...rest }: ComponentProps<typeof Dialog.Description>) => (
  <Dialog.Description className={cn('mt-1 text-body-sm text-muted', className)} {...rest} />
);

/** Without a control in it, a text that is longer than the dialog could not be scrolled with the keyboard. */
function letKeysScroll(body: HTMLDivElement) {
  const resized = new ResizeObserver(() => {
    const isOutOfReach =
      body.scrollHeight > body.clientHeight && !body.querySelector('a, button, input, select, textarea, [tabindex]');
    if (isOutOfReach) body.tabIndex = 0;
    else body.removeAttribute('tabindex');
  });
  resized.observe(body);
  return () => resized.disconnect();
}

export const DialogBody = ({ className, ...rest }: ComponentProps<'div'>) => (
  <div
    ref={letKeysScroll}
    className={cn(
      'min-h-0 flex-1 overflow-y-auto px-6 pb-6 -outline-offset-2',
      'low:flex-none low:overflow-visible low:**:scroll-mb-24', // what has the focus stays above the buttons
      className,
    )}
    {...rest}
  />
);

export const DialogFooter = ({ className, ...rest }: ComponentProps<'footer'>) => (
  <footer
    ref={holdEarlyPresses}
    className={cn(
      'bottom-0 z-1 flex shrink-0 items-center justify-end gap-2 border-line border-t bg-sunken px-6 py-3.5 low:sticky',
      className,
    )}
    {...rest}
  />
);
