// What a look into a service's page tells of the dialog in which a call rings.

/** Lists of selectors, the surest first; words in lower case. */
export type CallDialogSelectors = {
  readonly version: string;
  /** The dialog itself. */
  readonly container: readonly string[];
  readonly accept: readonly string[];
  readonly decline: readonly string[];
  // These lie in the dialog.
  readonly video: readonly string[];
  readonly caller: readonly string[];
  // These are read in its label.
  readonly videoWords: readonly string[];
  readonly voiceWords: readonly string[];
};

export const DIALOG_CALLER_MAX_CHARS = 256;

export type CallDialog = {
  readonly ringing: boolean;
  readonly kind: 'voice' | 'video' | null;
  /** As the page shows it. */
  readonly caller: string | null;
};
