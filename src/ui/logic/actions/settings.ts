// Changes to the settings.
import { isDndActive } from '../../../shared/app/quiet-hours';
import type { Settings, SettingsPatch } from '../../../shared/app/settings';
import { useAppStore } from '../../state/store/app-store';
import { pushSettingsPatch, resolveSettingsPatch } from '../../state/store/settings';
import { getTranslator } from '../../texts/ui-translator';
import { toast } from '../toasts/toast-queue';
import { attemptChange, type OptimisticSlice } from './attempt';

const settingsSlice: OptimisticSlice<SettingsPatch, Settings> = {
  push: pushSettingsPatch,
  // The base is read when the change resolves, not when it was pushed, so `updateBase` works on
  // whatever the store holds by then. Without `updateBase`, `resolveSettingsPatch` gets undefined
  // in place of a new base.
  resolve: (seq, updateBase) => resolveSettingsPatch(seq, updateBase?.(useAppStore.getState().settingsBase)),
};

export const updateSettings = (patch: SettingsPatch): Promise<boolean> =>
  attemptChange(
    settingsSlice,
    patch,
    { failureKey: 'toast.settingsFailed', channel: 'settings:update', args: [patch] },
    (_, confirmed: Settings) => confirmed,
  );

export async function toggleDoNotDisturb() {
  const { doNotDisturb } = useAppStore.getState().settings;
  const enabled = !doNotDisturb.enabled;
  if (!(await updateSettings({ doNotDisturb: { enabled } }))) return;
  // Asks whether quiet hours would hold with the manual switch off. If the user turns the switch
  // off while that is so, the toast says `titlebar.dndScheduled` instead of `toast.dndOff`,
  // because notifications are still held back. When the switch goes on, this result plays no part
  // in the text.
  const isScheduled = isDndActive({ ...doNotDisturb, enabled: false }, new Date());
  const text = enabled ? 'toast.dndOn' : isScheduled ? 'titlebar.dndScheduled' : 'toast.dndOff';
  toast.info(getTranslator().t(text), { id: 'dnd' });
}

export async function toggleAiMaster() {
  const enabled = !useAppStore.getState().settings.ai.enabled;
  // The toast waits for the outcome, so a change that did not go through is never announced as
  // done.
  if (!(await updateSettings({ ai: { enabled } }))) return;
  toast.info(getTranslator().t(enabled ? 'toast.aiResumed' : 'toast.aiPaused'), { id: 'ai-master' });
}

export async function toggleCompactSidebar() {
  await updateSettings({ sidebar: { compact: !useAppStore.getState().settings.sidebar.compact } });
}
