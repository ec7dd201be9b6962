// The tabs that features bring to a service's settings. Their order is that of screens/service-settings/tabs.ts.
import { Network, Sparkles } from 'lucide-react';
import { ServiceAiTab } from '../../features/assistant/service-tab/service-ai-tab';
import { ServiceNetworkTab } from '../../features/privacy/network/service-tab/service-network-tab';

// The lock's share of them: a card on the privacy tab, and all that a locked service shows.
export { ServiceLockScreen } from '../../features/privacy/lock/service-lock-screen';
export { ServiceLockPanel } from '../../features/privacy/lock/settings/service-lock-panel';

export const FEATURE_TAB_PANELS = {
  network: { Icon: Network, Panel: ServiceNetworkTab },
  ai: { Icon: Sparkles, Panel: ServiceAiTab },
};
