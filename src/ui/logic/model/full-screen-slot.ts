// A feature's screen in the place of the whole frame below the title bar.
import type { ComponentType } from 'react';

export type FullScreenSlot = {
  id: string;
  /** Runs as a hook on every render of the frame, whatever else is active. */
  useActive: () => boolean;
  /** Usually loaded on demand. */
  Screen: ComponentType;
  /** How much of the title bar stays: nothing, or the brand alone. */
  chrome?: 'none' | 'brand';
};
