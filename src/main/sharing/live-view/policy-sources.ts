// Gathers from the rest of the application the facts that decide about sessions. What cannot be read says no.
import { resolveLiveViewSettings, resolveLiveViewSettingsV2 } from '../../../shared/app/settings';
import { attempt } from '../../../shared/base/attempt';
import { resolveLiveViewPermission } from '../../../shared/services/service-options';
import { liveViewGpuState } from '../../../shared/sharing/live-view-vocabulary';
import { createBlock } from '../../services/views/gates/gate-sources';
import type { LiveViewDeps } from './live-view-deps';
import type { OwnerPin } from './pin/owner-pin';
import type { LiveViewSessionDeps, SessionPolicy } from './sessions/session-deps';
import { type LiveViewServiceFacts, serviceEnd } from './sessions/session-rules';

export function createPolicySources(
  { settings, registry, runtime, views, neighbours, videoEncoding, log }: LiveViewDeps,
  pin: OwnerPin,
) {
  const read = <Value>(source: string, ask: () => Value, safe: Value): Value =>
    attempt(ask, (err) => {
      log.warn('sumber kebijakan Tampilan Langsung gagal dibaca; nilai aman dipakai', { source, err });
      return safe;
    });

  function service(id: string): LiveViewServiceFacts {
    const record = registry.get(id);
    const block = read('gates', () => createBlock(views.gateSources(), id), 'owner');
    return {
      exists: Boolean(record),
      enabled: record?.enabled === true,
      permission: record ? resolveLiveViewPermission(record) : 'off',
      creationBlocked: block === 'owner',
      transferOutgoing: block === 'transfer',
      serviceLocked: read('gates', () => views.gateSources().serviceLocked(id), true),
    };
  }

  const policy: SessionPolicy = {
    service,
    global: () => ({
      signedIn: read('account', () => neighbours.account.status().phase === 'signed_in', false),
      accountInactive: read('account', () => neighbours.account.status().hubSuspended, true),
      webControl: settings.get().webControl.enabled,
      enabled: resolveLiveViewSettings(settings.get()).enabled,
      pinStoreOk: pin.isReadable(),
      pinSet: pin.isSet(),
      pinLocked: pin.lockedUntil() !== null || pin.isAbused(),
      versionUnsupported: read('version', () => neighbours.account.versionUnsupported(), true),
      appLocked: read('lock', () => neighbours.lock.isLocked(), true),
      allowWhileLocked: resolveLiveViewSettings(settings.get()).allowWhileLocked,
      privacyActive: read('gates', () => views.gateSources().privacyActive(), true),
    }),
    info: (id) => registry.get(id) ?? null,
    viewState(id) {
      const page = views.pageOf(id);
      const status = runtime.get(id)?.status;
      if (!page) return 'none';
      if (status === 'ready' || status === 'loading' || status === 'error') return status;
      return page.isCrashed ? 'error' : 'none';
    },
    automatedBy(id) {
      const automation = runtime.get(id)?.aiBusy;
      return automation ? (automation.origin === 'web' ? 'dashboard' : 'ai') : null;
    },
    viewable: () => registry.list().filter(({ id }) => serviceEnd(service(id)) === null),
    options: () => ({ ...resolveLiveViewSettings(settings.get()), ...resolveLiveViewSettingsV2(settings.get()) }),
    gpu: () => liveViewGpuState(settings.get().hardwareAcceleration, read('gpu', videoEncoding, null)),
    accountId: () => read('account', () => neighbours.account.signedInAs()?.id ?? null, null),
  };

  // Without team access the port is missing, which refuses a member like any other failure.
  function port() {
    const { liveViewMember } = neighbours.team;
    if (!liveViewMember) throw new Error('Akses Tim tidak tersedia');
    return liveViewMember;
  }
  const team: LiveViewSessionDeps['team'] = {
    gate: (id) => read('team', () => port().gate(id), 'access_revoked'),
    pin: (id) => read('team', () => port().pin(id), { set: false, lockedUntil: null, attemptsLeft: 0 }),
    name: (id) => read('team', () => port().name(id), null),
    check: async (id, memberPin) => port().check(id, memberPin),
    notePinOutcome: (id, outcome) => read('team', () => port().notePinOutcome(id, outcome), undefined),
  };

  return Object.freeze({
    policy,
    team,
    hubSupported: () => read('hub', () => neighbours.hub.liveViewSupported() === true, false),
  });
}
