// Every feature as it is while it is missing. The core starts from these and puts the real ones in their places.

import type { ActivityEntry } from '../../../shared/assistant/activity-entry';
import type { Lang } from '../../../shared/base/language';
import type { AccountState } from '../../../shared/online/account-state';
import type { HubStatus } from '../../../shared/online/hub-status';
import type { SyncStatus } from '../../../shared/online/sync-status';
import type { UpdateStatus } from '../../../shared/online/update-status';
import type { LockStatus } from '../../../shared/privacy/lock-status';
import type { NetworkProfile } from '../../../shared/privacy/network-profile';
import type { PrivacyStats } from '../../../shared/privacy/privacy-stats';
import type { Logger } from '../../base/logging/log';
import type { SettingsService } from '../../base/settings/settings-service';
import type { OptionalFeatures } from '../requests/feature-parts';
import { createCallsSubstitute } from './calls';
import { createChatDraftsSubstitute, createChatSubstitute } from './chat';
import { createLiveViewSubstitute } from './live-view';
import { createScreenShareSubstitute } from './screen-share';
import { createSendGuardSubstitute } from './send-guard';
import { markSubstitute, neverCalls, refusalsOf } from './substitute';
import { createTeamSubstitute } from './team';
import { refuseWith } from './unavailable';

export type SubstitutesDeps = {
  settings: Pick<SettingsService, 'get' | 'onChange'>;
  /** Reaches the hub once there is a link to it. */
  sendToHub: (frame: object) => void;
  lang: () => Lang;
  log: Logger;
};
export type Substitutes = ReturnType<typeof createSubstitutes>;

const signedOut = (): AccountState => ({
  phase: 'signed_out',
  required: false,
  account: null,
  notices: [],
  login: null,
  error: null,
  offline: false,
  lastSyncedAt: null,
  minSupportedVersion: null,
  updateRequired: false,
  desktopClientId: null,
  hubDeviceId: null,
  hubSuspended: false,
  webControl: { enabled: false, initialized: false, hubSupported: false },
});
const unpaired = (): HubStatus => ({
  connection: 'unpaired',
  device: null,
  lastConnectedAt: null,
  lastError: null,
  nextRetryAt: null,
  hubUrl: '',
});
const noUpdates = (): UpdateStatus => ({
  state: 'disabled',
  version: null,
  progress: null,
  error: null,
  disabledReason: 'unsupported',
});
const unlocked = (): LockStatus => ({
  configured: false,
  locked: false,
  method: null,
  failedAttempts: 0,
  retryAt: null,
});
const syncOff = (): SyncStatus => ({
  state: 'off',
  enabled: false,
  groupFingerprint: null,
  lastSyncedAt: null,
  remoteVersion: null,
  error: null,
});
const nothingBlocked = (): PrivacyStats => ({ blockedByService: {}, totalBlocked: 0, listsVersion: null });

const no = (): boolean => false;
const ignore = () => {};
const empty = () => [];

export function createSubstitutes({ settings, sendToHub, lang, log }: SubstitutesDeps) {
  const refuse = refuseWith(lang, 'feature');

  return {
    account: markSubstitute({ ...refusalsOf('account', refuse), status: signedOut, onChange: neverCalls }),
    /** Whoever signs in may use what is on this computer. */
    owner: markSubstitute({
      state: () => 'ok' as const,
      hint: () => null,
      awaitingEvaluation: no,
      resolve: ignore,
      onChange: neverCalls,
    }),
    hub: markSubstitute({ ...refusalsOf('hub', refuse), status: unpaired, onChange: neverCalls }),
    activity: markSubstitute({
      list: empty,
      clear: ignore,
      onEntry: (_listener: (entry: ActivityEntry) => void) => () => {},
    }),
    updates: markSubstitute({
      status: noUpdates,
      check: noUpdates,
      install: noUpdates,
      markSeen: noUpdates,
      remoteRespond: noUpdates,
      onChange: neverCalls,
      onOpenWanted: neverCalls,
    }),
    lock: markSubstitute({
      ...refusalsOf('lock', refuse),
      status: unlocked,
      lockNow: ignore, // without a secret nobody could unlock it again
      biometricStatus: () => ({
        available: false,
        kind: null,
        reason: null,
        enabled: false,
        failures: 0,
        pinRequired: false,
      }),
      isLocked: no,
      isServiceLocked: (_id: string) => no(),
      contentHidden: no,
      noteActivity: ignore,
      onChange: neverCalls,
    }),
    privacyScreen: markSubstitute({
      ...refusalsOf('privacyScreen', refuse),
      status() {
        const { shortcut, global } = settings.get().privacyScreen;
        return {
          active: false,
          available: false,
          unavailableReason: 'disabled',
          since: null,
          exitRequiresAuth: false,
          shortcut: { accelerator: shortcut, global, registered: false, problem: null },
          heldNotifications: 0,
        };
      },
      isActive: no,
      requiresAuthNow: no,
      onChange: neverCalls,
      onExitRequested: neverCalls,
      onMarketChange: neverCalls,
    }),
    network: markSubstitute({
      ...refusalsOf('network', refuse),
      list: (): readonly NetworkProfile[] => [],
      statuses: () => ({}),
      onChange: neverCalls,
      onStatusChange: neverCalls,
    }),
    blocker: markSubstitute({ stats: nothingBlocked, onChange: neverCalls }),
    sync: markSubstitute({ ...refusalsOf('sync', refuse), status: syncOff, onChange: neverCalls }),
    backup: markSubstitute(refusalsOf('backup', refuse)),
    transfer: markSubstitute({
      ...refusalsOf('transfer', refuseWith(lang, 'transfer')),
      status: () => ({
        available: false,
        reason: 'not_implemented',
        deviceKey: null,
        incomingCount: 0,
        outgoing: [],
      }),
      incoming: empty,
      history: empty,
      onChange: neverCalls,
      onProgress: neverCalls,
    }),
    diagnostics: markSubstitute({
      ...refusalsOf('diagnostics', refuseWith(lang, 'diagnostics')),
      status: () => ({ enabled: false, queued: 0, lastUploadAt: null, available: false }),
      enabled: no,
      record: ignore,
      onChange: neverCalls,
    }),
    liveView: createLiveViewSubstitute({ settings, sendToHub, lang, log: log.child('live-view') }),
    sendGuard: createSendGuardSubstitute({ lang, log: log.child('send-guard') }),
    screenShare: createScreenShareSubstitute(),
    calls: createCallsSubstitute({ lang }),
    team: createTeamSubstitute({ lang }),
    chat: createChatSubstitute(),
    chatDrafts: createChatDraftsSubstitute(),
  } satisfies OptionalFeatures;
}
