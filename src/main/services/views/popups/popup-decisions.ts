// Whether a page may open a window, and where a popup may go.
import { decideNavigation, type NavigationVerdict, parsePlainWebAddress } from '../../../base/addresses/address-policy';
import { blobOriginOf } from '../../catalog/context-download';
import { unwrapRedirect } from '../../catalog/redirect-links';

export const MAX_POPUPS = 5;

export const isBlankAddress = (address: string) => address === '' || address === 'about:blank';

export type PopupFacts = {
  /** The opener is the shown service, or a popup that the person sees and uses. */
  isOpenerSeen: boolean;
  hasGesture: boolean;
  openPopups: number;
};
export type PopupRefusal = 'not_visible' | 'no_gesture' | 'too_many';

export function decidePopup({ isOpenerSeen, hasGesture, openPopups }: PopupFacts): PopupRefusal | null {
  if (!isOpenerSeen) return 'not_visible';
  if (!hasGesture) return 'no_gesture';
  return openPopups >= MAX_POPUPS ? 'too_many' : null;
}

export type OpenerFacts = { allowedHosts: readonly string[]; pageUrl: string; isPageOnHost: boolean };

/** Where an address that a page wants to open belongs, and which address that really is. */
export function resolveWindowTarget(
  address: string,
  { allowedHosts, pageUrl, isPageOnHost }: OpenerFacts,
): { verdict: NavigationVerdict; target: string } {
  if (isBlankAddress(address)) return { verdict: 'allow', target: address };
  const unwrapped = unwrapRedirect(address);
  const target = unwrapped ?? address;
  const verdict = decideNavigation(target, allowedHosts);
  if (verdict === 'allow' && unwrapped !== null && decideNavigation(address, allowedHosts) !== 'allow') {
    return { verdict: 'external', target }; // the link in between belongs to somebody else
  }
  const blobOrigin = verdict === 'deny' ? blobOriginOf(address) : null;
  const isOwnBlob = blobOrigin !== null && isPageOnHost && blobOrigin === parsePlainWebAddress(pageUrl)?.origin;
  return { verdict: isOwnBlob ? 'allow' : verdict, target };
}

export type PopupNavigation = { action: 'allow' | 'deny' } | { action: 'load' | 'external'; url: string };

/** A popup stays on the service's hosts; `isInitiatorOnHost` speaks for the page that asks and for the target. */
export function decideChildNavigation(
  address: string,
  allowedHosts: readonly string[],
  isInitiatorOnHost: boolean,
): PopupNavigation {
  const unwrapped = unwrapRedirect(address);
  const verdict = decideNavigation(unwrapped ?? address, allowedHosts);
  if (verdict === 'deny') return { action: 'deny' };
  if (verdict === 'external') return { action: 'external', url: address };
  if (unwrapped === null) return { action: 'allow' };
  return isInitiatorOnHost ? { action: 'load', url: unwrapped } : { action: 'external', url: address };
}

const TITLE_MAX = 200;

/** A popup always names its host first, so that its page cannot pose as something else. */
export function resolvePopupTitle(host: string | null, pageTitle: string): string {
  const text = pageTitle.replace(/\s+/g, ' ').trim().slice(0, TITLE_MAX);
  const title = text === 'about:blank' ? '' : text;
  if (!host) return '';
  return title === '' || title === host ? host : `${host} — ${title}`;
}
