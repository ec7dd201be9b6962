// What is on each tab of a service's settings.
import {
  Bell,
  LogOut,
  type LucideIcon,
  Network,
  Palette,
  ShieldCheck,
  SlidersHorizontal,
  Sparkles,
} from 'lucide-react';
import type { ComponentType } from 'react';
import type { ServiceInstance } from '../../../shared/services/service';
import { ServiceAiTab } from '../../features/assistant/service-tab/service-ai-tab';
import { ServiceNetworkTab } from '../../features/privacy/network/service-tab/service-network-tab';
import { ServiceAppearanceTab } from './appearance/service-appearance-tab';
import { ServiceDangerTab } from './service-danger-tab';
import { ServiceGeneralTab } from './service-general-tab';
import { ServiceNotificationsTab } from './service-notifications-tab';
import { ServicePrivacyTab } from './service-privacy-tab';
import type { ServiceSettingsTab } from './tabs';

/**
 * The Record type ties this table to SERVICE_SETTINGS_TABS: a tab added there does not compile
 * until it has an entry here, and a key unknown there is refused. The order of the keys carries no
 * meaning; 'network' stands third in that list and fifth here. The entries are components, not
 * elements, and they all take TabPanelProps, so whoever renders a tab can treat them alike.
 */
export const TAB_PANELS: Record<ServiceSettingsTab, { Icon: LucideIcon; Panel: ComponentType<TabPanelProps> }> = {
  general: { Icon: SlidersHorizontal, Panel: ServiceGeneralTab },
  notifications: { Icon: Bell, Panel: ServiceNotificationsTab },
  privacy: { Icon: ShieldCheck, Panel: ServicePrivacyTab },
  appearance: { Icon: Palette, Panel: ServiceAppearanceTab },
  network: { Icon: Network, Panel: ServiceNetworkTab },
  ai: { Icon: Sparkles, Panel: ServiceAiTab },
  danger: { Icon: LogOut, Panel: ServiceDangerTab },
};

/** Of a hidden tab the state stays, but no effect runs. */
export type TabPanelProps = { service: ServiceInstance };
