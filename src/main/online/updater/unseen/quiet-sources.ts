// What tells whether a restart would disturb anybody now.
export type QuietSources = {
  quitStarted(): boolean;
  /** Since somebody last used this computer. */
  idleSeconds(): number;
  callActive(): boolean;
  anyAudible(): boolean;
  liveViewActive(): boolean;
  /** Something is on its way, in or out, that must not be cut off. */
  transferActive(): boolean;
  downloadsActive(): boolean;
  automationActive(): boolean;
  privacyActive(): boolean;
  /** Some page holds work that would be lost. */
  pagesHoldUnload(): Promise<boolean>;
};

/** The words in the log for what stands in the way; the first that holds is named. */
const BLOCKS: ReadonlyArray<readonly [string, (quiet: QuietSources, idleSeconds: number) => boolean]> = [
  ['keluar', (quiet) => quiet.quitStarted()],
  ['dipakai', (quiet, idleSeconds) => quiet.idleSeconds() < idleSeconds],
  ['panggilan', (quiet) => quiet.callActive()],
  ['suara', (quiet) => quiet.anyAudible()],
  ['tampilan_langsung', (quiet) => quiet.liveViewActive()],
  ['transfer', (quiet) => quiet.transferActive()],
  ['unduhan', (quiet) => quiet.downloadsActive()],
  ['otomasi', (quiet) => quiet.automationActive()],
  ['layar_privasi', (quiet) => quiet.privacyActive()],
];

export const findDisturbance = (quiet: QuietSources, idleSeconds: number): string | null =>
  BLOCKS.find(([, holds]) => holds(quiet, idleSeconds))?.[0] ?? null;
