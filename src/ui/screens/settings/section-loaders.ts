// Where the sections of the settings come from; each is code of its own.

import type { PrivacyTab, SectionScreen } from '../../kit/settings-pages/section-screen';
import type { LoadedSection } from '../../kit/settings-pages/sections';
import { SETTINGS_SECTIONS, type SettingsSection } from '../../logic/settings-focus/settings-sections';

const SECTION_LOADERS: Record<SettingsSection, () => Promise<SectionScreen>> = {
  account: async () => (await import('../../features/online/account/page/account-section')).accountSection,
  liveView: async () => (await import('../../features/sharing/live-view/settings/live-view-section')).liveViewSection,
  team: async () => (await import('../../features/sharing/team/settings/team-section')).teamSection,
  general: async () => (await import('./general/general-section')).generalSection,
  appearance: async () => (await import('./appearance/appearance-section')).appearanceSection,
  notifications: async () => (await import('./notifications/notifications-section')).notificationsSection,
  calls: async () => (await import('../../features/sharing/calls/settings/calls-section')).callsSection,
  services: async () => (await import('./services/services-section')).servicesSection,
  workspaces: async () => (await import('./workspaces/workspaces-section')).workspacesSection,
  privacy: async () => (await import('./privacy/privacy-section')).privacySection(await loadPrivacyTabs()),
  sync: async () => (await import('../../features/online/sync/sync-section')).syncSection,
  transfer: async () => (await import('../../features/online/transfer/settings/transfer-section')).transferSection,
  privacyScreen: async () =>
    (await import('../../features/privacy/privacy-screen/settings/privacy-screen-section')).privacyScreenSection,
  network: async () => (await import('../../features/privacy/network/page/network-section')).networkSection,
  ai: async () => (await import('../../features/assistant/ai-page/ai-section')).aiSection,
  sendGuard: async () =>
    (await import('../../features/assistant/send-guard/settings/send-guard-section')).sendGuardSection,
  updates: async () => (await import('../../features/online/updates/updates-section')).updatesSection,
  about: async () => (await import('./about/about-section')).aboutSection,
};

/** The tabs of the privacy section belong to several features. They are shown in the order of settings-tabs.ts. */
const PRIVACY_TAB_LOADERS: Record<PrivacyTabId, () => Promise<PrivacyTab>> = {
  lock: async () => (await import('../../features/privacy/lock/settings/app-lock-tab')).appLockTab,
  services: async () => (await import('../../features/privacy/lock/settings/service-lock-tab')).serviceLockTab,
  adblock: async () => (await import('../../features/privacy/blocking/blocking-tab')).blockingTab,
  privacy: async () => (await import('../../features/privacy/network/protection-tab')).protectionTab,
};
type PrivacyTabId = 'lock' | 'services' | 'adblock' | 'privacy';

async function loadPrivacyTabs() {
  const loading = Object.entries(PRIVACY_TAB_LOADERS).map(async ([id, load]) => [id, await load()] as const);
  return Object.fromEntries(await Promise.all(loading));
}

/** In the order of the navigation. */
export const loadSections = (): Promise<readonly LoadedSection[]> =>
  Promise.all(SETTINGS_SECTIONS.map(async (id) => ({ ...(await SECTION_LOADERS[id]()), id })));
