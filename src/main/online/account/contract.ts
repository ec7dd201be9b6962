// What the rest of the application may ask of the vendor account.
import type { Listener, Unsubscribe } from '../../../shared/base/event';
import type { AccountState, AccountSummary } from '../../../shared/online/account-state';
import type { ConfigParts } from '../../../shared/online/remote-config';
import type { TeamHandoffBody } from '../../../shared/sharing/team-dashboard';
import type { EventSource } from '../../base/ui-parts/event-sources';
import type { Answering } from '../../base/ui-parts/requests-from';
import type { Profile } from './session/session-record';

/** "ended": by the server. */
export type SignOutReason = 'logout' | 'ended';

/** What team access and session transfer need of the account's data. */
export type DesktopMeInfo = Pick<Profile, 'incomingTransfers' | 'deviceKey' | 'team' | 'teams'> & {
  desktopClientId: string;
  fetchedAt: string;
};

/** What the remote configuration reaches of the account. */
export type AccountConfigPort = {
  /** Another one for each sign-in; null while signed out. */
  loginKey(): string | null;
  hubSuspended(): boolean;
  /** `force`: from a rotation that begins after the call. */
  accessToken(force: boolean): Promise<string | null>;
  /** The version markers that came with the account's data, unchecked. */
  onMe(listener: Listener<unknown>): Unsubscribe;
  onChange(listener: () => void): Unsubscribe;
  applyDesktopUpdates(part: ConfigParts['desktop_updates']): void;
};

export type AccountService = Omit<Answering<'account'>, 'status'> & {
  status(): AccountState;
  signedInAs(): AccountSummary | null;
  /** A sign-in is required, and there is none: nothing may load behind the gate. */
  isGateUp(): boolean;
  readonly onChange: EventSource<'account:changed'>;
  onSignedOut(listener: Listener<SignOutReason>): Unsubscribe;
  installId(): string;
  /** Renewed first when it is about to expire. Null while signed out, and when it cannot be renewed. */
  accessToken(): Promise<string | null>;
  /** The vendor no longer serves this version of the application. */
  versionUnsupported(): boolean;
  desktopMe(): DesktopMeInfo | null;
  onDesktopMe(listener: Listener<DesktopMeInfo>): Unsubscribe;
  /** Whether the data of another account, named by its digest, may go on with this one. No, while nobody can tell. */
  mayAdoptDataOf(dataOwner: string): Promise<boolean>;
  /** Fetches the account's data at some moment within that time. */
  refreshMeSoon(maxDelayMs: number): void;
  /** Reads the account's data now. */
  readAgain(): Promise<void>;
  webHandoffTeam(body: TeamHandoffBody): Promise<{ url: string; expiresAt: string }>;
  readonly config: AccountConfigPort;
};
