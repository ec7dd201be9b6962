// Hands on the hub's one-way news: updates, the automation policy, sync, team access and the switch against sharing.
import type { AutomationPolicyFrame } from '../../../../shared/assistant/policy-frame';
import { attempt } from '../../../../shared/base/attempt';
import type { Unsubscribe } from '../../../../shared/base/event';
import { HUB_FEATURE_SCREEN_SHARE_OFF } from '../../../../shared/online/hub-contract';
import type { UpdateAvailableFrame } from '../../../../shared/online/hub-frames';
import { createListeners } from '../guarded';
import type { HubNeighbours } from '../hub-deps';
import type { ForwardingDeps } from './forwarding';

/** The features that hear of them first. */
export type NoticeTakers = Pick<HubNeighbours, 'screenShare' | 'updates' | 'sendGuard'>;

export function createNoticeForwarding({ hub, onOfferChange, quiet }: ForwardingDeps, takers: NoticeTakers) {
  const updates = createListeners<UpdateAvailableFrame>(quiet, 'pendengar update_available melempar error');
  const policies = createListeners<AutomationPolicyFrame>(quiet, 'pendengar automation_policy melempar error');
  const syncs = createListeners(quiet, 'pendengar sync_changed melempar error', onOfferChange);
  const teamSupport = createListeners<boolean>(quiet, 'pendengar dukungan tim melempar error');
  const shareOff = createListeners(quiet, 'pendengar screen_share_off melempar error');
  let lastTeamSupported: boolean | null = null;
  let isShareOff = false;

  function switchShareOff() {
    isShareOff = true;
    quiet.warn(
      'share-off',
      'hub mematikan berbagi layar (sakelar darurat screen_share_off); berlaku sampai aplikasi dimulai ulang',
    );
    attempt(
      () => takers.screenShare.setServerOff(),
      (err) => quiet.warn('share-off-failed', 'sakelar darurat berbagi layar gagal diteruskan', { err }),
    );
    shareOff.emit();
  }

  return Object.freeze({
    onUpdateAvailable: updates.on,
    onAutomationPolicy: policies.on,
    onSyncChanged: syncs.on,
    hasSyncListeners: syncs.exist,
    countSyncListeners: syncs.count,
    onTeamSupportedChange: teamSupport.on,
    /** Only a restart takes it back. */
    screenShareOff: () => isShareOff,

    /** One who comes too late is still told. */
    onScreenShareOff(listener: () => void): Unsubscribe {
      if (!isShareOff) return shareOff.on(listener);
      const late = createListeners(quiet, 'pendengar screen_share_off melempar error');
      queueMicrotask(() => late.emit());
      return late.on(listener);
    },

    noteHello(): void {
      if (!isShareOff && hub.lists(HUB_FEATURE_SCREEN_SHARE_OFF)) switchShareOff();
      const isTeamSupported = hub.teamSupported() === true;
      if (isTeamSupported === lastTeamSupported) return;
      lastTeamSupported = isTeamSupported;
      teamSupport.emit(isTeamSupported);
    },

    receiveUpdate(frame: UpdateAvailableFrame): void {
      const { announce_id, version, jitter_s, refresh_me } = frame;
      quiet.info('update', 'frame update_available diterima', { announce_id, version, jitter_s, refresh_me });
      attempt(
        () => takers.updates.handleAnnouncement(frame),
        (err) => quiet.warn('update', 'pengumuman pembaruan gagal ditangani', { err }),
      );
      updates.emit(frame);
    },

    receivePolicy(frame: AutomationPolicyFrame, clamped: readonly string[]): void {
      const { version } = frame;
      if (clamped.length > 0)
        quiet.warn('policy', 'kebijakan otomasi dari hub dijepit ke batas keras', { version, clamped });
      quiet.info('policy', 'kebijakan otomasi diterima', { version, killRules: frame.kill.length });
      attempt(
        () => takers.sendGuard.applyPolicy(frame),
        (err) => quiet.error('policy', 'kebijakan otomasi gagal diterapkan', { version, err }),
      );
      policies.emit(frame);
    },

    receiveSyncChanged(): void {
      if (syncs.exist()) quiet.debug('sync', 'frame sync_changed diterima');
      else quiet.warn('sync', 'frame sync_changed tanpa penanganan diabaikan');
      syncs.emit();
    },
  });
}
