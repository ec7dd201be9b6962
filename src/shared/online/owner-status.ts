// Whose the data on this computer is, as far as the signed-in account is concerned.
export type OwnerState = 'unknown' | 'ok' | 'mismatch';
export const OWNER_CHOICES = ['adopt', 'wipe', 'signout'] as const;
export type OwnerChoice = (typeof OWNER_CHOICES)[number];

export type OwnerStatus = {
  readonly state: OwnerState;
  /** The owner's masked e-mail address; null while the state is unknown. */
  readonly hint: string | null;
};
