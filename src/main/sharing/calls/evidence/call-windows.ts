// Tells from a popup's address, or from a page's title, that a call goes on. Neither is enough to begin one.
import { hostMatches, parsePlainWebAddress } from '../../../base/addresses/address-policy';

/**
 * Checks a popup's address or a page's title against fixed patterns and answers yes or no, keeping
 * no state. Addresses count only for the services in META, while some title patterns apply to
 * every service.
 */
const MAX_ADDRESS_CHARS = 4_096;
const MAX_TITLE = 512;

const META = ['messenger', 'facebook', 'instagram'];
const META_HOSTS = ['*.messenger.com', '*.facebook.com', '*.instagram.com'];
const META_CALL_PATHS = [/^\/groupcall\//i, /^\/videocall\//i, /^\/call\/?$/i, /^\/rtc\/call\//i];

export function isCallPopupUrl(serviceType: string, address: string): boolean {
  if (!META.includes(serviceType) || address.length > MAX_ADDRESS_CHARS) return false;
  const url = parsePlainWebAddress(address);
  // The host must fit as well as the path, so a foreign site with a /groupcall/ path is refused.
  if (url?.protocol !== 'https:' || !META_HOSTS.some((host) => hostMatches(url.hostname, host))) return false;
  // The query plays no part: "/call/?id=1" passes, "/call/more" does not.
  return META_CALL_PATHS.some((path) => path.test(url.pathname));
}

const ANY_SERVICE = [/\bincoming (?:voice |video |group )*call\b/iu, /\bpanggilan (?:suara |video |grup )*masuk\b/iu];
const META_TITLES = [/\bis (?:video |voice |audio )?calling you\b/iu, /\bsedang menelepon(?: anda)?\b/iu];

export function titleSuggestsRinging(serviceType: string, title: string | null | undefined): boolean {
  // A phrase that starts beyond the first 512 characters is not seen.
  const text = (title ?? '').slice(0, MAX_TITLE);
  return [...(META.includes(serviceType) ? META_TITLES : []), ...ANY_SERVICE].some((pattern) => pattern.test(text));
}
