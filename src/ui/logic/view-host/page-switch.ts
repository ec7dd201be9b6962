// The page's one switch engine. Before the page is wired to the core there is none, and every service opens at once.
import { createUiStore } from '../../state/store/ui-store';
import { createSwitchEngine, type SwitchEngine } from './switch-engine';
import type { SwitchHost } from './switch-host';
import { IDLE_SWITCH, type SwitchView } from './switch-view';

let installed: SwitchEngine | null = null;
export const getSwitchEngine = () => installed;

/** The installed engine's view, for components. */
export const useSwitchView = createUiStore<SwitchView>(IDLE_SWITCH);

export function installSwitchEngine(host: SwitchHost) {
  installed?.dispose();
  installed = createSwitchEngine(host);
  useSwitchView.setState(installed.getView(), true);
  installed.subscribe((view) => useSwitchView.setState(view, true));
}
