// The page's only way to the core: the object that the main window's first script puts on the page.
import type { UiBridge } from '../../../shared/bridge/ui-bridge';

declare global {
  var hv: UiBridge | undefined;
}

/** False in a page that was opened without its first script. */
export const hasBridge = () => typeof window !== 'undefined' && typeof window.hv === 'object' && window.hv !== null;

export const getBridge = () => window.hv as UiBridge;
