// The privacy screen as a section of the settings.
import { EyeOff } from 'lucide-react';
import type { SectionScreen } from '../../../../kit/settings-pages/section-screen';
import { PrivacyScreenSettingsPage } from './privacy-screen-page';

const TEXTS = 'privacyScreen.settings';

export const privacyScreenSection: SectionScreen = {
  Icon: EyeOff,
  Page: PrivacyScreenSettingsPage,
  tabs: { general: `${TEXTS}.tabs.general`, watchlist: `${TEXTS}.tabs.watchlist` },
  search: [
    {
      id: 'privacyScreen',
      title: 'settings.tabs.privacyScreen',
      description: `${TEXTS}.description`,
      keywords: ['layar privasi', 'privacy screen', 'pasar', 'market', 'kripto', 'crypto', 'sembunyikan', 'hide'],
    },
    {
      id: 'privacyScreen.enabled',
      title: `${TEXTS}.enabled`,
      description: `${TEXTS}.enabledBody`,
      info: [`${TEXTS}.enabledInfo`, `${TEXTS}.how.viewsInfo`, `${TEXTS}.how.titleInfo`, `${TEXTS}.how.dataInfo`],
    },
    {
      id: 'privacyScreen.shortcut',
      title: `${TEXTS}.shortcut`,
      description: `${TEXTS}.shortcutBody`,
      info: [`${TEXTS}.shortcutInfo`],
    },
    {
      id: 'privacyScreen.global',
      title: `${TEXTS}.global`,
      description: `${TEXTS}.globalBody`,
      info: [`${TEXTS}.globalWayland`],
    },
    {
      id: 'privacyScreen.exitRequiresAuth',
      title: `${TEXTS}.exitAuth`,
      description: `${TEXTS}.exitAuthBody`,
      info: [`${TEXTS}.exitAuthInfo`],
    },
    { id: 'privacyScreen.notifications', title: `${TEXTS}.notifications` },
    { id: 'privacyScreen.keepAiRunning', title: `${TEXTS}.keepAi`, description: `${TEXTS}.keepAiBody` },
    { id: 'privacyScreen.watchlist', title: `${TEXTS}.watchlist`, description: `${TEXTS}.watchlistBody` },
    {
      id: 'privacyScreen.quote',
      title: `${TEXTS}.quote`,
      description: `${TEXTS}.quoteBody`,
      info: [`${TEXTS}.quoteInfo`, `${TEXTS}.privacyNote`, `${TEXTS}.privacyNoteInfo`],
    },
  ],
};
