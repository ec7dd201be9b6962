// Where the newest toast is drawn, and in how much room.
import { useEffect, useLayoutEffect, useState } from 'react';
import { useIsDialogOpen } from '../../logic/dialogs/dialog-store';
import { newestToast, type Toast, useToastStore } from '../../logic/toasts/toast-queue';
import { useOverlayState } from '../../logic/view-host/overlay';
import { useAppStore } from '../../state/store/app-store';

export type ToastPlacement = 'topbar' | 'titlebar';
export type ToastMode = 'full' | 'compact' | 'icon';

const EXIT_MS = 160;

/** A dialog or the list of downloads covers the top bar, but never the title bar. */
function useToastPlacement(): ToastPlacement {
  const isUnderDialog = useOverlayState(({ mode }) => mode === 'blur');
  const isUnderDownloads = useIsDialogOpen('downloads');
  return isUnderDialog || isUnderDownloads ? 'titlebar' : 'topbar';
}

export function toastSizeMode(width: number): ToastMode {
  if (width >= 220) return 'full';
  return width >= 128 ? 'compact' : 'icon';
}

/** The toast to draw in this place, and how many wait behind it. `force` draws it here whatever is open. */
export function useToastSlot(placement: ToastPlacement, force = false): { item: Toast | null; more: number } {
  const isHere = useToastPlacement() === placement || force;
  const isLocked = useAppStore((state) => state.lock.locked);
  const item = useToastStore(newestToast);
  const count = useToastStore((state) => state.toasts.length);
  return isHere && !isLocked && item ? { item, more: count - 1 } : { item: null, more: 0 };
}

/** Keeps a toast that went away for the time of its exit. */
export function useToastExit(item: Toast | null): { shown: Toast | null; leaving: boolean } {
  const [last, setLast] = useState(item);
  if (item && item !== last) setLast(item);
  const isLeaving = item === null && last !== null;

  useEffect(() => {
    if (!isLeaving) return;
    const timer = setTimeout(() => setLast(null), EXIT_MS);
    return () => clearTimeout(timer);
  }, [isLeaving]);

  return { shown: item ?? last, leaving: isLeaving };
}

/** The element's width in whole pixels; 0 until it is known. */
export function useWidth(element: HTMLElement | null): number {
  const [width, setWidth] = useState(0);
  useLayoutEffect(() => {
    if (!element) return setWidth(0);
    const measure = () => setWidth(Math.floor(element.getBoundingClientRect().width));
    measure();
    const resized = new ResizeObserver(measure);
    resized.observe(element);
    return () => resized.disconnect();
  }, [element]);
  return width;
}
