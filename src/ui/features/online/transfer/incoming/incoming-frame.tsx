// The frame that all views of an incoming transfer share.
import type { ReactNode } from 'react';
import { Button } from '../../../../kit/controls/button';
import { cn } from '../../../../kit/controls/class-names';
import { TONE_BOX, TONE_TEXT, type Tone } from '../../../../kit/controls/tone';
import { DialogBody, DialogDescription, DialogFooter, DialogHeader, DialogTitle } from '../../../../kit/dialogs/dialog';
import { useTranslator } from '../../../../texts/ui-translator';
import { readyIncomingTransfers } from '../transfer-rules';
import { closeTransferReview, selectTransferReview, useTransferStore } from '../transfer-store';

/**
 * Lays out header, body and footer for every state of an incoming transfer, so that the views only
 * supply tone, icon and texts. The footer also leads to other transfers that are ready: its button
 * selects the next id in the store, and the dialog then renders that transfer instead. Views
 * without `actions` of their own get a plain button that closes the review.
 */
type IncomingFrameProps = {
  tone: Tone;
  icon: ReactNode;
  title: string;
  description?: string;
  children?: ReactNode;
  /** In the place of "Close". */
  actions?: ReactNode;
  /** The transfer shown is none of those that wait. */
  isGone?: boolean;
};

function OtherIncomingNote({ isGone }: { isGone: boolean }) {
  const { t, tp } = useTranslator();
  const shownId = useTransferStore(({ review }) => review.id);
  // The transfer on screen is left out. With three ready and one of them shown, the note counts 2.
  const others = readyIncomingTransfers(useTransferStore(({ incoming }) => incoming)).filter(
    ({ id }) => id !== shownId,
  );
  // The first of the rest is the one the button leads to. If there is none, the note disappears
  // and the footer holds only the actions.
  const [next] = others;
  if (!next) return null;
  return (
    <p className="mr-auto flex items-center gap-2 text-caption text-muted">
      {tp(isGone ? 'transfer.incoming.pendingCount' : 'transfer.incoming.pendingOthers', others.length)}
      <Button variant="link" size="xs" onClick={() => selectTransferReview(next.id)}>
        {t('transfer.incoming.next')}
      </Button>
    </p>
  );
}

/**
 * `children` and `description` may be missing: the body is then not rendered, and the empty
 * description is hidden by its class.
 */
export function IncomingFrame({
  tone,
  icon,
  title,
  description,
  children,
  actions,
  isGone = false,
}: IncomingFrameProps) {
  const { t } = useTranslator();
  return (
    <>
      <DialogHeader className="flex items-center gap-3.5">
        <span
          aria-hidden
          className={cn(
            'flex size-10 shrink-0 items-center justify-center rounded-lg border [&_svg]:size-5',
            TONE_BOX[tone],
            TONE_TEXT[tone],
          )}
        >
          {icon}
        </span>
        <div className="min-w-0">
          <DialogTitle className="break-words">{title}</DialogTitle>
          <DialogDescription className="mt-0 empty:hidden">{description}</DialogDescription>
        </div>
      </DialogHeader>
      {children && <DialogBody className="flex flex-col gap-4">{children}</DialogBody>}
      <DialogFooter>
        <OtherIncomingNote isGone={isGone} />
        {actions ?? <Button onClick={closeTransferReview}>{t('transfer.incoming.close')}</Button>}
      </DialogFooter>
    </>
  );
}
