// Draws every large dialog that has been opened once, open or not: a second opening is then instant.
import { type ComponentType, useEffect, useState } from 'react';
import { ErrorBoundary } from '../kit/controls/error-boundary';
import type { DialogKind } from '../logic/dialogs/dialog-kinds';
import { closeAllDialogs, forgetDialog, useDialogStore } from '../logic/dialogs/dialog-store';
import { toast } from '../logic/toasts/toast-queue';
import { reportUiError } from '../state/bridge/error-report';
import { getTranslator } from '../texts/ui-translator';
import { DIALOG_LOADERS, loadDialog, prefetchDialogs } from './dialog-loaders';
import { useEarlyLetters } from './early-letters';

export function DialogHost() {
  const loaded = useDialogStore((state) => state.loaded);
  useEffect(prefetchDialogs, []);
  const kinds = Object.keys(DIALOG_LOADERS) as DialogKind[];
  return kinds.filter((kind) => loaded[kind]).map((kind) => <DialogMount key={kind} kind={kind} />);
}

/** The dialog is gone from the page and from the store, so its next opening starts afresh. */
function giveUp(kind: DialogKind) {
  toast.error(getTranslator().t('boot.chunkFailed'));
  closeAllDialogs();
  forgetDialog(kind);
}

function DialogMount({ kind }: { kind: DialogKind }) {
  const [screen, setScreen] = useState<{ Screen: ComponentType } | null>(null);
  const giveEarlyLetters = useEarlyLetters(kind);

  useEffect(() => {
    let isWanted = true;
    loadDialog(kind).then(
      (Screen) => isWanted && setScreen({ Screen }),
      (error: unknown) => {
        reportUiError('promise', error);
        if (isWanted) giveUp(kind);
      },
    );
    return () => {
      isWanted = false;
    };
  }, [kind]);

  if (!screen) return null;
  return (
    <ErrorBoundary onError={() => giveUp(kind)}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the dialog in it has the focus */}
      <div className="contents" onFocus={giveEarlyLetters}>
        <screen.Screen />
      </div>
    </ErrorBoundary>
  );
}
