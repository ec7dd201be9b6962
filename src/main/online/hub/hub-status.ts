// How the link is doing, as people and other features are told.
import type { Lang } from '../../../shared/base/language';
import type { HubStatus } from '../../../shared/online/hub-status';
import type { QuietLog } from '../../base/limits/quiet-log';
import type { AiLockGate } from './ai-lock-gate';
import type { PairedDevice } from './device/paired-device';
import type { HubFeatures } from './gates/hub-features';
import { createListeners } from './guarded';
import type { HubLink } from './link/hub-link';
import { hubText } from './texts/hub-texts';

export type HubStatusDeps = {
  hubUrl: string;
  link: Pick<HubLink, 'facts'>;
  device: Pick<PairedDevice, 'record'>;
  hub: Pick<HubFeatures, 'webSupported' | 'liveViewSupported' | 'automationPolicySupported'>;
  aiGate: Pick<AiLockGate, 'get'>;
  lang(): Lang;
  quiet: QuietLog;
};

const isoOrNull = (ms: number | null) => (ms === null ? null : new Date(ms).toISOString());

export function createHubStatus({ hubUrl, link, device, hub, aiGate, lang, quiet }: HubStatusDeps) {
  const { host: server, hostname } = new URL(hubUrl);
  const isLocal = hostname === '127.0.0.1';
  const changed = createListeners<HubStatus>(quiet, 'pendengar status hub melempar error');
  let lastTold = '';

  function get(): HubStatus {
    const { state, error, lastConnectedAt, disconnectedAt, nextRetryAt, isAccountInactive } = link.facts();
    const paired = device.record();
    const isConnected = state === 'connected';
    return Object.freeze({
      connection: isConnected && !aiGate.get().ai.enabled ? 'paused' : state,
      device: paired && Object.freeze({ ...paired }),
      lastConnectedAt: isoOrNull(lastConnectedAt),
      disconnectedAt: isConnected ? null : isoOrNull(disconnectedAt),
      lastError: error && hubText(lang(), error.key, { ...error.params, server }),
      nextRetryAt: isoOrNull(nextRetryAt),
      hubUrl,
      ...(isLocal && paired?.knownAddress && paired.knownAddress !== hubUrl && { movedTo: `${hubUrl}/mcp` }),
      ...(isAccountInactive && { accountInactive: true }),
      ...(isConnected && hub.webSupported() && { webControlSupported: true }),
      ...(isConnected && hub.liveViewSupported() && { liveViewSupported: true }),
      ...(isConnected && hub.automationPolicySupported() && { automationPolicySupported: true }),
    });
  }

  return Object.freeze({
    get,
    onChange: changed.on,
    /** Called after almost everything; listeners hear only of real changes. */
    look(): void {
      const status = get();
      const text = JSON.stringify(status);
      if (text === lastTold) return;
      lastTold = text;
      changed.emit(status);
    },
  });
}
