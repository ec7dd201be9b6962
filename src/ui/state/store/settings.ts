// Changes to the settings slice: what the core confirmed, with the user's pending changes over it.

import type { Settings, SettingsPatch } from '../../../shared/app/settings';
import { deepMerge } from '../../../shared/base/deep-merge';
import type { AppState } from './app-state';
import { useAppStore } from './app-store';
import { foldPending, withoutPending } from './pending';

type Confirmed = Pick<AppState, 'settingsBase' | 'settingsPending'>;

const shown = ({ settingsBase, settingsPending }: Confirmed) => ({
  settingsBase,
  settingsPending,
  settings: foldPending(settingsBase, settingsPending, (value, patch) => deepMerge(value, patch) as Settings),
});

/** The core's record also says which workspace is active; when that is news, it wins over a pending choice. */
export const setSettingsBase = (settingsBase: Settings) =>
  useAppStore.setState(({ settingsPending, hwAccelAtBoot, activeWorkspaceBase }) => {
    const workspaceId = settingsBase.workspaces?.activeId ?? null;
    return {
      ...shown({ settingsBase, settingsPending }),
      hwAccelAtBoot: hwAccelAtBoot ?? settingsBase.hardwareAcceleration,
      ...(workspaceId !== activeWorkspaceBase && { activeWorkspaceBase: workspaceId, activeWorkspaceId: workspaceId }),
    };
  });

export const pushSettingsPatch = (seq: number, patch: SettingsPatch) =>
  useAppStore.setState(({ settingsBase, settingsPending }) =>
    shown({ settingsBase, settingsPending: [...settingsPending, { seq, change: patch }] }),
  );

/** Without a confirmed record the change disappears again. */
export const resolveSettingsPatch = (seq: number, confirmed?: Settings) =>
  useAppStore.setState(({ settingsBase, settingsPending }) =>
    shown({ settingsBase: confirmed ?? settingsBase, settingsPending: withoutPending(settingsPending, seq) }),
  );
