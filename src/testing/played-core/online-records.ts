// The account and the hub link of somebody for whom all is well.
import type { AccountState } from '../../shared/online/account-state';
import type { HubStatus } from '../../shared/online/hub-status';

/**
 * A fixed moment, so that both records agree and look the same on every run.
 */
const SINCE = '2026-01-05T08:00:00.000Z';

/**
 * `account-1` and `device-1` come back in `CONNECTED_HUB` as `userRef` and `deviceId`; change them
 * in both places, or the hub link belongs to another account or device.
 */
export const SIGNED_IN: AccountState = {
  phase: 'signed_in',
  required: true,
  account: { id: 'account-1', email: 'sari@example.com', name: 'Sari Wulandari', locale: 'id', status: 'active' },
  notices: [],
  login: null,
  error: null,
  offline: false,
  lastSyncedAt: SINCE,
  minSupportedVersion: null,
  updateRequired: false,
  desktopClientId: null,
  hubDeviceId: 'device-1',
  hubSuspended: false,
  webControl: { enabled: false, initialized: false, hubSupported: true },
};

/**
 * Connected, so there is neither an error nor a next attempt.
 */
export const CONNECTED_HUB: HubStatus = {
  connection: 'connected',
  device: { deviceId: 'device-1', name: 'Laptop Sari', userRef: 'account-1', pairedAt: SINCE },
  lastConnectedAt: SINCE,
  lastError: null,
  nextRetryAt: null,
  hubUrl: 'https://hub.example',
};
