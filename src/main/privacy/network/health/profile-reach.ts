// How a profile is reached, and whether its proxy answers.
import type { NetworkProfile } from '../../../../shared/privacy/network-profile';
import type { Timers } from '../../../base/timing/timers';
import { type EndpointSpec, specFrom } from '../endpoints/endpoint-spec';
import { type ProbeResult, type ProbeTarget, probeTargetFor } from '../endpoints/proxy-probe';
import { networkError, SetupFailure } from '../errors/network-error';
import { DEFAULT_TIMING } from '../network-timing';
import type { ProfileStore } from '../profiles/profile-store';
import { NO_SECRETS, type ProfileDraft } from '../profiles/profile-writer';
import { type SecretVault, SecretVaultError } from '../profiles/secret-vault';

export type Probe = (target: ProbeTarget, timeoutMs: number) => Promise<ProbeResult>;
export type ProfileReachDeps = {
  store: Pick<ProfileStore, 'peek'>;
  vault: Pick<SecretVault, 'get'>;
  hasTunnelProgram: () => boolean;
  probe: Probe;
  timers: Timers;
};
export type ProfileReach = ReturnType<typeof createProfileReach>;

export function createProfileReach({ store, vault, hasTunnelProgram, probe, timers }: ProfileReachDeps) {
  const successes = new Map<string, { key: string; atMs: number }>();

  function secretsOf({ id, hasPassword, type }: NetworkProfile) {
    if (!hasPassword && type !== 'wireguard') return NO_SECRETS;
    try {
      return vault.get(id);
    } catch (error) {
      const isLocked = error instanceof SecretVaultError && error.reason === 'unavailable';
      throw new SetupFailure(networkError('config', isLocked ? 'net.secretsUnavailable' : 'net.secretsUnreadable'));
    }
  }

  /** A tunnel cannot be asked, and passes. */
  async function ask(spec: EndpointSpec): Promise<ProbeResult> {
    const target = probeTargetFor(spec);
    return target ? probe(target, DEFAULT_TIMING.probeTimeoutMs) : { ok: true };
  }

  async function probeNow(profileId: string, spec: EndpointSpec): Promise<ProbeResult> {
    const result = await ask(spec);
    if (result.ok) successes.set(profileId, { key: JSON.stringify(probeTargetFor(spec)), atMs: timers.monotonicMs() });
    else successes.delete(profileId);
    return result;
  }

  return Object.freeze({
    /** Throws a `SetupFailure`. */
    specOf(profileId: string): EndpointSpec {
      const profile = store.peek(profileId);
      if (!profile) throw new SetupFailure(networkError('config', 'net.profileMissing'));
      return specFrom(profile, secretsOf(profile), profile.hasPassword, hasTunnelProgram());
    },
    /** Throws a `SetupFailure`. */
    specOfDraft: ({ fields, secrets }: ProfileDraft): EndpointSpec =>
      specFrom(fields, secrets, secrets.password !== null, hasTunnelProgram()),
    ask,
    probeNow,
    async probeUnlessFresh(profileId: string, spec: EndpointSpec): Promise<ProbeResult> {
      const last = successes.get(profileId);
      const isFresh = last && timers.monotonicMs() - last.atMs < DEFAULT_TIMING.probeCacheMs;
      return isFresh && last.key === JSON.stringify(probeTargetFor(spec)) ? { ok: true } : probeNow(profileId, spec);
    },
    forget: (profileId: string) => void successes.delete(profileId),
  });
}
