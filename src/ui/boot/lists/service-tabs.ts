// The tabs that features bring to a service's settings. Their order is that of screens/service-settings/tabs.ts.
import { Sparkles } from 'lucide-react';
import { ServiceAiTab } from '../../features/assistant/service-tab/service-ai-tab';

export const FEATURE_TAB_PANELS = {
  ai: { Icon: Sparkles, Panel: ServiceAiTab },
};
