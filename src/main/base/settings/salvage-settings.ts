// Builds valid settings from a damaged file: every valid field survives, the rest takes its default.

import { applySettingsPatch, DEFAULT_SETTINGS, type Settings, SettingsSchema } from '../../../shared/app/settings';
import { isRecord } from '../../../shared/base/identifiers';

export function salvageSettings(raw: unknown): Settings {
  let settings = DEFAULT_SETTINGS;
  if (!isRecord(raw)) return settings;

  const keep = (patch: Record<string, unknown>): boolean => {
    try {
      settings = applySettingsPatch(settings, patch);
      return true;
    } catch {
      return false;
    }
  };

  for (const field of Object.keys(SettingsSchema.entries)) {
    if (!Object.hasOwn(raw, field)) continue;
    const value = raw[field];
    if (keep({ [field]: value }) || !isRecord(value)) continue;
    for (const [part, partValue] of Object.entries(value)) keep({ [field]: { [part]: partValue } });
  }
  return settings;
}
