// Reads every new toast to screen readers, wherever it is drawn.

import { newestToast, useToastStore } from '../../logic/toasts/toast-queue';
import { useAppStore } from '../../state/store/app-store';

export function ToastAnnouncer({ muted = false }: { muted?: boolean }) {
  const isLocked = useAppStore((state) => state.lock.locked);
  const newest = useToastStore(newestToast);
  const item = muted || isLocked ? undefined : newest;
  const text = item && (item.description ? `${item.title}. ${item.description}` : item.title);
  // A new element for every version: the same text twice in a row would otherwise be read once.
  const line = item && <p key={`${item.id}:${item.version}`}>{text}</p>;
  const isError = item?.kind === 'error';
  return (
    <div className="sr-only">
      <div role="status" aria-live="polite" aria-atomic="true">
        {!isError && line}
      </div>
      <div role="alert" aria-live="assertive" aria-atomic="true">
        {isError && line}
      </div>
    </div>
  );
}
