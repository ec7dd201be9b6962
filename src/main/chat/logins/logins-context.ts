// What the parts of the chat logins stand on. Each names what it takes of it.
import type { Logger } from '../../base/logging/log';
import type { Timers } from '../../base/timing/timers';
import type { ApiClient } from '../../online/account/api/api-client';
import type { LoginBook } from './login-book';
import type { ExtraEntry } from './login-records';
import type { PrimaryIdentity } from './login-rules';
import type { LoginStore } from './login-store';
import type { Revocations } from './revocations';

export type LoginsContext = {
  api: Pick<ApiClient, 'refreshChat' | 'chatAccountStart' | 'deviceAuthTokenChat' | 'getChatBeta'>;
  book: LoginBook;
  store: LoginStore;
  revocations: Revocations;
  installId: () => string;
  /** The sign-in of the application's own account; null without one. */
  primary: () => PrimaryIdentity | null;
  /** Those that belong to it. None while some are being signed out. */
  visible: () => ExtraEntry[];
  /** Tells the listeners, once for all changes of a moment. */
  changed: () => void;
  isStopped: () => boolean;
  now: () => number;
  timers: Timers;
  log: Logger;
};
