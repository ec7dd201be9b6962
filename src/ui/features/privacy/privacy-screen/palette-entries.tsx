// The privacy screen in the command palette.
import { EyeOff } from 'lucide-react';
import { KeyCaps } from '../../../kit/controls/key-caps';
import { acceleratorSymbols } from '../../../logic/keyboard/key-labels';
import type { PaletteEntry } from '../../../logic/model/palette-entry';
import { useAppStore } from '../../../state/store/app-store';
import { openPrivacyScreenSetup, togglePrivacyScreen, usePrivacyScreenStore } from './privacy-screen-store';
import { usePrivacyScreenTranslator } from './privacy-screen-translator';

/**
 * Gives a single entry: the setup while the feature is off in the settings, otherwise the switch
 * that enters or leaves the screen.
 */
export function usePrivacyScreenPaletteEntries(): readonly PaletteEntry[] {
  const { t } = usePrivacyScreenTranslator();
  const status = usePrivacyScreenStore((state) => state.status);
  const isOn = useAppStore((state) => state.settings.privacyScreen.enabled);
  const platform = useAppStore((state) => state.appInfo.platform);
  // The translated keywords are one text with spaces between the words. The two fixed words are
  // there in each language, so the entry can be found by them whatever the locale.
  const entry = {
    group: 'actions',
    keywords: [t('name'), ...t('palette.keywords').split(' '), 'privacy', 'privasi'],
    icon: <EyeOff aria-hidden />,
  };
  if (!isOn) return [{ ...entry, value: 'privacy:setup', label: t('palette.setup'), onSelect: openPrivacyScreenSetup }];
  // Until the status is known it is null; the entry then offers to enter and shows no shortcut.
  return [
    {
      ...entry,
      value: 'privacy:toggle',
      label: t(status?.active ? 'palette.exit' : 'palette.enter'),
      right: status && <KeyCaps keys={acceleratorSymbols(status.shortcut.accelerator, platform)} />,
      onSelect: () => void togglePrivacyScreen(),
    },
  ];
}
