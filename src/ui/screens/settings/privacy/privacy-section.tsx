// Who can see what, and what leaves this computer. Each tab comes from a feature of its own; section-loaders.ts lists them.
import { ShieldCheck } from 'lucide-react';
import type { SectionScreen } from '../section-screen';
import { SettingsPage } from '../settings-page';
import { SettingsSubTabs } from '../settings-sub-tabs';
import type { PrivacyTab } from './privacy-tab';

export function privacySection(tabs: Readonly<Record<string, PrivacyTab>>): SectionScreen {
  const entries = Object.entries(tabs);
  const panels = Object.fromEntries(entries.map(([id, { Panel }]) => [id, <Panel key={id} />]));
  return {
    Icon: ShieldCheck,
    Page: () => (
      <SettingsPage section="privacy" description="settings.pages.privacy">
        <SettingsSubTabs section="privacy" panels={panels} />
      </SettingsPage>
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
