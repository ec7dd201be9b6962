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
import { AppearanceTab } from './appearance/appearance-tab';
import { DangerTab } from './danger-tab';
import { GeneralTab } from './general-tab';
import { NotificationsTab } from './notifications-tab';
import { PrivacyTab } from './privacy-tab';
import type { ServiceSettingsTab } from './tabs';

export const TAB_PANELS: Record<ServiceSettingsTab, { Icon: LucideIcon; Panel: ComponentType<TabPanelProps> }> = {
  general: { Icon: SlidersHorizontal, Panel: GeneralTab },
  notifications: { Icon: Bell, Panel: NotificationsTab },
  privacy: { Icon: ShieldCheck, Panel: PrivacyTab },
  appearance: { Icon: Palette, Panel: AppearanceTab },
  network: { Icon: Network, Panel: ServiceNetworkTab },
  ai: { Icon: Sparkles, Panel: ServiceAiTab },
  danger: { Icon: LogOut, Panel: DangerTab },
};

/** Of a hidden tab the state stays, but no effect runs. */
export type TabPanelProps = { service: ServiceInstance };
