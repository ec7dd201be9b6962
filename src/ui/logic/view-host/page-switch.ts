// The page's one switch engine. Before the page is wired to the core, every service opens at once.
import { createUiStore } from '../../state/store/ui-store';
import { createSwitchEngine, type SwitchEngine } from './switch-engine';
import type { SwitchHost } from './switch-host';
import { IDLE_SWITCH, type SwitchView } from './switch-view';

const idleEngine: SwitchEngine = Object.freeze({
  wants: () => false,
  go: async () => {},
  cancel() {},
  finishNow() {},
  reloaded() {},
  getView: () => IDLE_SWITCH,
  subscribe: () => () => {},
  dispose() {},
});

let installed = idleEngine;
export const getSwitchEngine = () => installed;

/** The installed engine's view, for components. */
export const useSwitchView = createUiStore<SwitchView>(IDLE_SWITCH);

export function installSwitchEngine(host: SwitchHost) {
  installed.dispose();
  installed = createSwitchEngine(host);
  useSwitchView.setState(installed.getView(), true);
  installed.subscribe((view) => useSwitchView.setState(view, true));
}
