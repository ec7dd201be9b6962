// The places of the main window that features fill. A feature exports its piece and is listed here; the frame itself
// never changes for it.
import type { ComponentType } from 'react';

export type FullScreenSlot = {
  id: string;
  /** The lowest active one is shown. */
  order: number;
  /** Runs as a hook on every render of the frame, whatever else is active. */
  useActive: () => boolean;
  /** Usually loaded on demand. */
  Screen: ComponentType;
  /** How much of the title bar stays: nothing, or the brand alone. */
  chrome?: 'none' | 'brand';
};

/** A piece without properties that decides by itself whether it shows anything. If it breaks, only it is gone. */
export type Slot = { id: string; Component: ComponentType };

/** Screens in place of the whole frame below the title bar. */
export const FULL_SCREEN_SLOTS: readonly FullScreenSlot[] = [];
/** Lines below the top bar. */
export const BANNER_SLOTS: readonly Slot[] = [];
/** Dialogs, announcers and watchers without a place of their own. They live while the frame is shown. */
export const HOST_SLOTS: readonly Slot[] = [];
