// What tells whether a restart would disturb anybody now.
export type QuietSources = {
  isQuitting(): boolean;
  /** Since somebody last used this computer. */
  idleSeconds(): number;
  isInCall(): boolean;
  isAudible(): boolean;
  isWatched(): boolean;
  /** Something is on its way out that must not be cut off. */
  isSending(): boolean;
  isDownloading(): boolean;
  isAutomated(): boolean;
  isPrivacyActive(): boolean;
  /** Some page holds work that would be lost. */
  pagesHoldUnload(): Promise<boolean>;
};

/** The words in the log for what stands in the way; the first that holds is named. */
const BLOCKS: ReadonlyArray<readonly [string, (quiet: QuietSources, idleSeconds: number) => boolean]> = [
  ['keluar', (quiet) => quiet.isQuitting()],
  ['dipakai', (quiet, idleSeconds) => quiet.idleSeconds() < idleSeconds],
  ['panggilan', (quiet) => quiet.isInCall()],
  ['suara', (quiet) => quiet.isAudible()],
  ['tampilan_langsung', (quiet) => quiet.isWatched()],
  ['transfer', (quiet) => quiet.isSending()],
  ['unduhan', (quiet) => quiet.isDownloading()],
  ['otomasi', (quiet) => quiet.isAutomated()],
  ['layar_privasi', (quiet) => quiet.isPrivacyActive()],
];

export const findDisturbance = (quiet: QuietSources, idleSeconds: number): string | null =>
  BLOCKS.find(([, holds]) => holds(quiet, idleSeconds))?.[0] ?? null;
