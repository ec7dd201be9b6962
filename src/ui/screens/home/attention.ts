// Which services wait for the user: those that do not load, and those that nobody is signed in to.
import type { ServiceRuntimeStates } from '../../../shared/services/runtime-state';
import type { ServiceInstance } from '../../../shared/services/service';

export type AttentionKind = 'error' | 'proxy' | 'signedOut';

export function servicesNeedingAttention(
  services: readonly ServiceInstance[],
  states: ServiceRuntimeStates,
): Record<string, AttentionKind> {
  const kinds: Record<string, AttentionKind> = {};
  for (const { id, enabled } of services) {
    const state = states[id];
    if (!enabled || !state) continue;
    const isAtProxy = state.error?.kind === 'proxy' || state.error?.kind === 'system_proxy';
    if (state.status === 'error') kinds[id] = isAtProxy ? 'proxy' : 'error';
    else if (state.loggedIn === false && state.status !== 'hibernated') kinds[id] = 'signedOut';
  }
  return kinds;
}
