// The application's own pages have addresses like app://hv/index.html. Chromium gives rights, storage and content
// policies only to schemes that it knows, so the browser sees each host of them as a made-up secure site.
const SITE_ENDING = '.app-page.invalid'; // never resolved anywhere: every request is answered by the host
const OWN_ADDRESS = /^https:\/\/([^/?#@:]+)\.([a-z0-9+-]+)\.app-page\.invalid([/?#].*)?$/;

export function toBrowserAddress(address: string, schemes: ReadonlySet<string>): string {
  const [, scheme, host, rest] = address.match(/^([a-z][a-z0-9+.-]*):\/\/([^/?#]+)(.*)$/i) ?? [];
  if (!scheme || !schemes.has(scheme.toLowerCase())) return address;
  return `https://${host}.${scheme.toLowerCase()}${SITE_ENDING}${rest || '/'}`;
}

/** Anybody can own a name that only looks like one of ours, and any page can go to a made-up one of another scheme. */
export function toCoreAddress(address: string, schemes: ReadonlySet<string>): string {
  const [, host, scheme = '', rest = ''] = address.match(OWN_ADDRESS) ?? [];
  return schemes.has(scheme) ? `${scheme}://${host}${rest}` : address;
}

/** For `Fetch.enable`, and to tell the application's pages from sites. */
export const OWN_PAGES_PATTERN = `https://*${SITE_ENDING}/*`;
export const isOwnPage = (address: string) => /^https:\/\/[^/?#]+\.app-page\.invalid(?:[/?#]|$)/.test(address);
