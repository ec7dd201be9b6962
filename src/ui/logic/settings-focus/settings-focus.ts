// Opens the settings at a section, at one of its tabs, or at a single setting. The sheet reads the wish when it renders.
import { createUiStore } from '../../state/store/ui-store';
import { dialogInput, openSettings, setSettingsTab } from '../dialogs/dialog-store';
import { resolveSettingsSection } from './settings-sections';
import { settingsAnchorLocation } from './settings-tabs';

/** `focus` names the row to bring into view; `nonce` rises with every wish, so the same row can be asked for again. */
export const useSettingsFocusStore = createUiStore<{ focus: string | null; nonce: number }>({ focus: null, nonce: 0 });

/** The tab that each section showed last. */
export const useSettingsTabMemory = createUiStore<{ bySection: Readonly<Record<string, string>> }>({ bySection: {} });

export const requestSettingsFocus = (anchor: string) =>
  useSettingsFocusStore.setState(({ nonce }) => ({ focus: anchor, nonce: nonce + 1 }));

/** Asking also forgets it. */
export function takeSettingsFocus(): string | null {
  const { focus } = useSettingsFocusStore.getState();
  if (focus !== null) useSettingsFocusStore.setState({ focus: null });
  return focus;
}

export const rememberSettingsTab = (section: string, tab: string) =>
  useSettingsTabMemory.setState((state) =>
    state.bySection[section] === tab ? state : { bySection: { ...state.bySection, [section]: tab } },
  );

/** The section may have any name that `resolveSettingsSection` knows. An open sheet changes its section. */
export function openSettingsAt(
  section: string,
  anchor?: string,
  { tab = anchor && settingsAnchorLocation(anchor)?.tab }: { tab?: string } = {},
) {
  if (tab) rememberSettingsTab(resolveSettingsSection(section), tab);
  if (anchor !== undefined) requestSettingsFocus(anchor);
  if (dialogInput('settings')) setSettingsTab(section);
  else openSettings(section);
}
