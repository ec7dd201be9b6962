// What the rest of the application may ask of the vendor account.
import type { AccountState } from '../../../shared/online/account-state';
import type { EventSource } from '../../base/ui-parts/event-sources';
import type { Answering } from '../../base/ui-parts/requests-from';

export type AccountService = Omit<Answering<'account'>, 'status'> & {
  status(): AccountState;
  readonly onChange: EventSource<'account:changed'>;
  /** Renewed first when it is about to expire. Null while signed out, and when it cannot be renewed. */
  accessToken(): Promise<string | null>;
  /** The vendor no longer serves this version of the application. */
  versionUnsupported(): boolean;
};
