// The settings of calls, sharing and devices. Those that were never changed are not in the core's record.
import { useMemo } from 'react';
import { type CallsSettings, callsDefaults, type SettingsPatch } from '../../../../../shared/app/settings';
import { deepMerge } from '../../../../../shared/base/deep-merge';
import { updateSettings } from '../../../../logic/actions/settings';
import { useAppStore } from '../../../../state/store/app-store';

const DEFAULTS = callsDefaults();

export function useCallsSettings(): CallsSettings {
  const changed = useAppStore((state) => state.settings.calls);
  return useMemo(() => deepMerge(DEFAULTS, changed ?? {}) as CallsSettings, [changed]);
}

export const updateCallsSettings = (calls: NonNullable<SettingsPatch['calls']>) => void updateSettings({ calls });
