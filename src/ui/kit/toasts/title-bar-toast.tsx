// The place for toasts in the title bar, while a dialog or a full-screen screen leaves no other.
import { useState } from 'react';
import { toastSizeMode, useToastSlot, useWidth } from './toast-place';
import { ToastView } from './toast-view';

/** Whether the slot below has something to show. */
export const useHasTitleBarToast = (force = false): boolean => useToastSlot('titlebar', force).item !== null;

export function TitleBarToastSlot({ force = false }: { force?: boolean }) {
  const { item, more } = useToastSlot('titlebar', force);
  const [area, setArea] = useState<HTMLElement | null>(null);
  const width = useWidth(area);
  if (!item) return null;
  return (
    <div ref={setArea} className="flex w-full min-w-0 items-center justify-center">
      {width > 0 && (
        <ToastView key={item.id} item={item} more={more} placement="titlebar" mode={toastSizeMode(width)} />
      )}
    </div>
  );
}
