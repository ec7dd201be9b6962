// The vendor account on this computer.
export type AccountPhase = 'signing_in' | 'signed_in' | 'signed_out';

export type AccountSummary = {
  readonly id: string;
  readonly email: string;
  readonly name: string;
  readonly locale: string;
  readonly status: 'active' | 'suspended' | 'pending_deletion' | 'deleted';
};

type BothLanguages = { readonly id: string; readonly en: string };
export type AccountNotice = {
  readonly code: string;
  readonly severity: 'info' | 'warning' | 'critical';
  readonly title: BothLanguages;
  readonly body: BothLanguages;
  readonly action: { readonly kind: string; readonly path: string | null } | null;
  readonly expires_at: string | null;
};

/** What the person needs to finish a sign-in in the browser. */
export type DeviceLogin = {
  readonly userCode: string;
  readonly verificationUri: string;
  /** With the code filled in. */
  readonly verificationUriComplete: string;
  readonly expiresAt: string;
  readonly intervalS: number;
  readonly browserOpened: boolean;
};

/** One can be set now, or only once the app lock is off: with it, the portal's page asks for a sign-in. */
export type MissingPassword = 'settable' | 'behind_lock';

export type WebControlState = {
  readonly enabled: boolean;
  /** It was switched on at least once. */
  readonly initialized: boolean;
  /** Null unless the hub is connected as a device of the account. */
  readonly hubSupported: boolean | null;
};

export type AccountState = {
  readonly phase: AccountPhase;
  /** The application may only be used signed in. */
  readonly required: boolean;
  readonly account: AccountSummary | null;
  readonly notices: readonly AccountNotice[];
  /** The running sign-in: its code and where to enter it. */
  readonly login: DeviceLogin | null;
  /** The code "secure_storage" means that the sign-in is kept in memory only. */
  readonly error: { readonly code: string; readonly message?: string } | null;
  readonly offline: boolean;
  readonly lastSyncedAt: string | null;
  readonly minSupportedVersion: string | null;
  readonly updateRequired: boolean;
  readonly desktopClientId: string | null;
  readonly hubDeviceId: string | null;
  readonly hubSuspended: boolean;
  readonly webControl: WebControlState;
};
