// Whose the data on this computer is, as far as the signed-in account is concerned.
export type OwnerState = 'unknown' | 'ok' | 'mismatch';
export type OwnerChoice = 'wipe' | 'signout';

export type OwnerStatus = {
  readonly state: OwnerState;
  /** The owner's masked e-mail address; null while the state is unknown. */
  readonly hint: string | null;
};
