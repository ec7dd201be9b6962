// Who can see what, and what leaves this computer. Each tab comes from a feature of its own; section-loaders.ts lists them.
import { ShieldCheck } from 'lucide-react';
import type { PrivacyTab, SectionScreen } from '../../../kit/settings-pages/section-screen';
import { SettingsPageHeader } from '../../../kit/settings-pages/settings-page-header';
import { SettingsSubTabs } from '../../../kit/settings-pages/settings-sub-tabs';

export function privacySection(tabs: Readonly<Record<string, PrivacyTab>>): SectionScreen {
  const entries = Object.entries(tabs);
  const panels = Object.fromEntries(entries.map(([id, { Panel }]) => [id, <Panel key={id} />]));
  return {
    Icon: ShieldCheck,
    Page: () => (
      <SettingsPageHeader section="privacy" description="settings.pages.privacy">
        <SettingsSubTabs section="privacy" panels={panels} />
      </SettingsPageHeader>
    ),
    tabs: Object.fromEntries(entries.map(([id, { label }]) => [id, label])),
    search: [
      {
        id: 'privacy',
        title: 'settings.tabs.privacy',
        description: 'settings.pages.privacy',
        keywords: ['privasi', 'privacy', 'keamanan', 'security'],
      },
      ...entries.flatMap(([, { search }]) => search),
    ],
  };
}
