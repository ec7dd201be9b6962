// How the link is doing, as people and other features are told.
import type { Lang } from '../../../shared/base/language';
import type { HubDevice, HubStatus } from '../../../shared/online/hub-status';
import type { HubFeatures } from './gates/hub-features';
import type { HubLink } from './link/hub-link';
import { hubText } from './texts/hub-texts';

export type StatusFacts = ReturnType<HubLink['facts']> & {
  device: HubDevice | null;
  isAiEnabled: boolean;
  hubUrl: string;
  lang: Lang;
};

const isoOrNull = (ms: number | null) => (ms === null ? null : new Date(ms).toISOString());

export function resolveHubStatus(facts: StatusFacts, hub: HubFeatures): HubStatus {
  const { state, error, device } = facts;
  const isConnected = state === 'connected';
  return Object.freeze({
    connection: isConnected && !facts.isAiEnabled ? 'paused' : state,
    device: device && Object.freeze({ ...device }),
    lastConnectedAt: isoOrNull(facts.lastConnectedAt),
    disconnectedAt: isConnected ? null : isoOrNull(facts.disconnectedAt),
    lastError: error && hubText(facts.lang, error.key, error.params),
    nextRetryAt: isoOrNull(facts.nextRetryAt),
    hubUrl: facts.hubUrl,
    ...(facts.isAccountInactive && { accountInactive: true }),
    ...(isConnected && hub.webSupported() && { webControlSupported: true }),
    ...(isConnected && hub.liveViewSupported() && { liveViewSupported: true }),
    ...(isConnected && hub.automationPolicySupported() && { automationPolicySupported: true }),
  });
}
