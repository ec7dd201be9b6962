// What the hub may see and do right now. Nothing is remembered, and what cannot be read counts as no.
import { attempt } from '../../../../shared/base/attempt';
import type { InboxDesktopReason } from '../../../../shared/online/hub-frames';
import { resolveWebPermissions } from '../../../../shared/services/service-options';
import type { QuietLog } from '../../../base/limits/quiet-log';
import type { HubClientDeps, HubNeighbours } from '../hub-deps';
import { isHubNamed } from '../hub-named';

export type AccessGates = ReturnType<typeof createAccessGates>;

const orNo = (question: () => boolean) => attempt(question, () => false);

export type AccessFacts = Pick<HubClientDeps, 'settings' | 'registry'> & {
  neighbours: Pick<HubNeighbours, 'account' | 'owner' | 'privacyScreen' | 'sendGuard'>;
};

export function createAccessGates({ settings, registry, neighbours }: AccessFacts, quiet: QuietLog) {
  /** The locks do not matter here: the dashboard is the user's own hand. */
  const effectiveWebControl = () =>
    orNo(() => {
      const { webControl, privacyScreen } = settings.get();
      const isHidden = neighbours.privacyScreen.isActive() && !privacyScreen.keepAiRunning;
      return webControl.enabled && neighbours.account.status().phase === 'signed_in' && !isHidden;
    });

  function ownerMismatch(): boolean {
    try {
      return neighbours.owner.state() === 'mismatch' || neighbours.owner.awaitingEvaluation();
    } catch (err) {
      quiet.warn('owner', 'status pemilik data lokal tidak terbaca; koneksi hub ditahan', { err });
      return true;
    }
  }

  /** The one exception: a fault here must not cut off a version that is in order. */
  function versionUnsupported(): boolean {
    try {
      return neighbours.account.versionUnsupported();
    } catch (err) {
      quiet.warn('version', 'status versi minimum tidak terbaca', { err });
      return false;
    }
  }

  /** Null for a service that the hub must not hear of. */
  function knownService(id: string) {
    const service = registry.get(id);
    return service && isHubNamed(service) ? { webRead: resolveWebPermissions(service).read } : null;
  }

  const dashboardMaySee = () => effectiveWebControl() && !ownerMismatch();

  function whyNoInbox(id: string): InboxDesktopReason | null {
    if (!dashboardMaySee() || !knownService(id)?.webRead) return 'permission';
    if (versionUnsupported()) return 'unsupported';
    return orNo(() => neighbours.sendGuard.readsAllowed(id)) ? null : 'reads_disabled';
  }

  return Object.freeze({
    effectiveWebControl,
    ownerMismatch,
    versionUnsupported,
    knownService,
    callsGate: dashboardMaySee,
    inboxGate: (id: string) =>
      attempt(
        () => whyNoInbox(id),
        () => 'permission' as const,
      ),
    eventsAllowed: (id: string) => orNo(() => neighbours.sendGuard.eventsAllowed(id)),
  });
}
