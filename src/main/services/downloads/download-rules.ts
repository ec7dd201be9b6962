// Decides whether a page may download a file, and whether the person is asked where it goes.
import { hostOf } from '../../base/addresses/address-policy';

/** An input so recent counts as the reason for a download. */
const DOWNLOAD_ACTIVATION_MS = 10_000;

export type DownloadFacts = {
  /** The page is on the screen. */
  visible: boolean;
  /** Since the person last did something in the page; null: never. */
  sinceInputMs: number | null;
  dangerous: boolean;
  askWhereToSave: boolean;
};

export function decideDownload(facts: DownloadFacts): 'cancel' | 'dialog' | 'save' {
  const { visible, sinceInputMs, dangerous, askWhereToSave } = facts;
  if (!visible) return 'cancel';
  if (askWhereToSave || dangerous) return 'dialog';
  const isWanted = sinceInputMs !== null && sinceInputMs >= 0 && sinceInputMs <= DOWNLOAD_ACTIVATION_MS;
  return isWanted ? 'save' : 'dialog';
}

/** Whoever controls a service from afar must not put files on this computer. */
export const remoteDownloadBlocked = (lastRemoteInputAt: number | null, now: number) =>
  lastRemoteInputAt !== null && now - lastRemoteInputAt <= DOWNLOAD_ACTIVATION_MS;

/** The host that a file comes from, also when a page built the file itself. */
export const sourceHostOf = (address: string): string | null => hostOf(address.replace(/^blob:/i, ''));
