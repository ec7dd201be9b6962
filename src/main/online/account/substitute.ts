// Without the vendor account nobody is signed in, and nobody has to be.
import type { Lang } from '../../../shared/base/language';
import type { AccountState } from '../../../shared/online/account-state';
import { markSubstitute, neverCalls, refusalsOf } from '../../base/substitutes/substitute';
import { refuseWith } from '../../base/substitutes/unavailable';
import type { AccountService } from './contract';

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
  webControl: { enabled: false, initialized: false, hubSupported: null },
});

export const createAccountSubstitute = ({ lang }: { lang: () => Lang }): AccountService =>
  markSubstitute({
    ...refusalsOf('account', refuseWith(lang)),
    status: signedOut,
    onChange: neverCalls,
    accessToken: async () => null,
    versionUnsupported: () => false,
  });
