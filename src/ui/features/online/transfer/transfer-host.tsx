// Watches transfers for as long as the frame is shown, and holds their two dialogs.
import { lazy, Suspense, useEffect, useState } from 'react';
import { ErrorBoundary } from '../../../kit/controls/error-boundary';
import { useTransferStore } from './transfer-store';
import { transferToasts } from './transfer-toasts';
import { startTransferWatcher } from './transfer-watcher';

/**
 * `lazy` expects a default export, so the named one is wrapped. The code of a dialog is fetched
 * when it is first rendered.
 */
const DIALOGS = {
  send: lazy(async () => ({ default: (await import('./send/send-dialog')).SendDialog })),
  review: lazy(async () => ({ default: (await import('./incoming/incoming-dialog')).IncomingDialog })),
};

function FromFirstUse({ name }: { name: keyof typeof DIALOGS }) {
  const isOpen = useTransferStore((state) => state[name].open);
  const [wasOpened, setWasOpened] = useState(false);
  // Set during render and guarded, so React renders again at once without a loop. It never goes
  // back to false: a dialog stays mounted after closing and keeps its own state.
  if (isOpen && !wasOpened) setWasOpened(true);
  const Dialog = DIALOGS[name];
  return (
    <ErrorBoundary fallback={() => null}>
      <Suspense>{wasOpened && <Dialog />}</Suspense>
    </ErrorBoundary>
  );
}

export function TransferHost() {
  // Whatever startTransferWatcher returns becomes the cleanup of the effect.
  useEffect(() => startTransferWatcher(transferToasts), []);
  return (
    <>
      <FromFirstUse name="send" />
      <FromFirstUse name="review" />
    </>
  );
}
