// What all parts of the account service stand on.
import type { Logger } from '../../base/logging/log';
import type { Timers } from '../../base/timing/timers';
import type { AccountErrorCode, AccountTextKey } from './account-texts';
import type { ApiClient } from './api/api-client';

export type AccountContext = {
  api: ApiClient;
  /** They fall silent when the service stops. */
  timers: Timers;
  now: () => number;
  random: () => number;
  log: Logger;
  text: (key: AccountTextKey) => string;
  /** The one error that the state shows. */
  error: {
    record(code: AccountErrorCode): void;
    /** Whichever there is, unless some are named. */
    clear(...onlyThese: AccountErrorCode[]): void;
  };
  /** Whether the account API could not be reached when it was last asked. */
  setOffline: (isOffline: boolean) => void;
  /** Tells the listeners, if the state has changed. */
  publish: () => void;
  isStopped: () => boolean;
};
