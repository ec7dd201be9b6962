// What the parts of the configuration sync share. They are made anew for each login, and end with it.
import type { QuietLog } from '../../base/limits/quiet-log';
import type { Logger } from '../../base/logging/log';
import type { Timers } from '../../base/timing/timers';
import type { ConfigApi } from './config-api';

export type ConfigContext = {
  api: ConfigApi;
  /** Fires when the login ends: an answer that comes later is dropped. */
  ended: AbortSignal;
  timers: Timers;
  /** The time of day. */
  now: () => number;
  random: () => number;
  log: Logger;
  quietLog: QuietLog;
};

export const NEVER = Number.NEGATIVE_INFINITY;
/** The net under lost hints, and the pause for an API that lacks an endpoint. */
export const SAFETY_POLL_MS = 900_000;
/** Within this time, news for one account is followed. */
export const ACCOUNT_DEBOUNCE_MS = 150;
