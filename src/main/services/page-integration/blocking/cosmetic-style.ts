// The style sheet that hides a page's ad elements.
import { isHttpUrl } from '../../../base/addresses/address-policy';
import type { Engines } from './load-bundle';

/** In a work page a wrong rule would hide something that is needed. */
const COSMETIC_CATEGORIES: readonly unknown[] = ['messaging', 'social', 'email'];
const MAX_COSMETIC_CSS = 131_072;
/** What lets a style fetch or run something. */
const ACTIVE_CSS =
  /(url|image-set|cross-fade|image|element|expression)\s*\(|@import|@font-face|javascript:|behavior\s*:|-moz-binding/i;

export const cosmeticsAllowedFor = (category: string | undefined) => COSMETIC_CATEGORIES.includes(category);

export const safeCosmeticCss = (css: string): string | null =>
  css === '' || css.length > MAX_COSMETIC_CSS || ACTIVE_CSS.test(css) ? null : css;

/** Only the rules that name the page's host. */
export function cosmeticCss({ ads, makeRequest }: Engines, url: string): string | null {
  if (!isHttpUrl(url)) return null;
  const { hostname, domain } = makeRequest({ url });
  if (!hostname) return null;
  const { styles } = ads.getCosmeticsFilters({
    url,
    hostname,
    domain,
    getRulesFromHostname: true,
    getBaseRules: false,
    getInjectionRules: false,
    getExtendedRules: false,
    getRulesFromDOM: false,
  });
  return safeCosmeticCss(styles.trim());
}
