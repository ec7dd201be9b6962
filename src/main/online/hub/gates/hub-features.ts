// What the hub said of itself in its last hello. That outlives the link.
import {
  HUB_FEATURE_AUTOMATION_POLICY,
  HUB_FEATURE_CALLS,
  HUB_FEATURE_CONFIG_CHANGED,
  HUB_FEATURE_EVENTS,
  HUB_FEATURE_INBOX,
  HUB_FEATURE_INVENTORY,
  HUB_FEATURE_LIVE_VIEW,
  HUB_FEATURE_TEAM,
  HUB_FEATURE_WEB_CONTROL,
} from '../../../../shared/online/hub-contract';
import { DEFAULT_HUB_LIMITS, type HubHello } from '../frames/hello';
import type { OptionalFrameType, Suppressions } from '../link/suppressions';

export type HubFeatures = ReturnType<typeof createHubFeatures>;

export function createHubFeatures({ isSuppressed }: Pick<Suppressions, 'isSuppressed'>) {
  let hello: HubHello | null = null;

  /** Null before the first hello of this run, which is not a no. */
  const lists = (token: string) => hello?.features.includes(token) ?? null;
  const takes = (token: string, type: OptionalFrameType) => () => lists(token) === true && !isSuppressed(type);

  return Object.freeze({
    take(next: HubHello) {
      hello = next;
    },
    lists,
    limits: () => hello?.limits ?? DEFAULT_HUB_LIMITS,

    webSupported: () => lists(HUB_FEATURE_WEB_CONTROL) === true,
    automationPolicySupported: () => lists(HUB_FEATURE_AUTOMATION_POLICY) === true,
    teamSupported: () => lists(HUB_FEATURE_TEAM),
    configSupported: () => lists(HUB_FEATURE_CONFIG_CHANGED),

    inventorySupported: takes(HUB_FEATURE_INVENTORY, 'inventory'),
    eventsSupported: takes(HUB_FEATURE_EVENTS, 'event'),
    liveViewSupported: takes(HUB_FEATURE_LIVE_VIEW, 'live_view'),
    inboxSupported: takes(HUB_FEATURE_INBOX, 'inbox'),
    callsSupported: takes(HUB_FEATURE_CALLS, 'call'),
  });
}
