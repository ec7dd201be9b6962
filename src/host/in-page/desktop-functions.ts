// What the shell page draws or reads for the desktop's side of the host: menus, message boxes, tooltips, displays, idle state.
// Each function can be called by its name through `ShellPage.call`; `tell` reaches the listeners of `ShellPage.on`.
import { copyPicture, copyText } from './clipboard';
import { readMediaDevices } from './media-devices';
import { createMenuLayer } from './menu-layer';
import { createMessageBoxLayer } from './message-box-layer';
import { createSystemFacts } from './system-facts';
import { createTooltipLayer } from './tooltip-layer';

export type Tell = (event: string, payload?: unknown) => void;
export type ShellFunctions = Record<string, (...args: never[]) => unknown>;

export function createDesktopFunctions(tell: Tell): ShellFunctions {
  return {
    ...createMenuLayer(),
    ...createMessageBoxLayer(),
    ...createTooltipLayer(),
    ...createSystemFacts(tell),
    readMediaDevices,
    copyText,
    copyPicture,
  };
}
