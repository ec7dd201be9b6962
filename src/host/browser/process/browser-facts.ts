// What a browser says about itself beside the user agent, in the form that the protocol wants.

import { release } from 'node:os';
import type { Protocol as Devtools } from 'devtools-protocol';

export type BrowserFacts = Devtools.Emulation.UserAgentMetadata;
type Brand = { brand: string; version: string };
/** The short facts, as every page can read them. */
export type ShortFacts = { brands: Brand[]; mobile: boolean; platform: string };

export function completeBrowserFacts(short: ShortFacts, browserVersion: string): BrowserFacts {
  const fullVersion = ({ brand, version }: Brand) => {
    const isRealName = browserVersion.startsWith(`${version}.`);
    return { brand, version: isRealName ? browserVersion : `${version}.0.0.0` };
  };
  return {
    ...short,
    fullVersion: browserVersion,
    formFactors: ['Desktop'],
    fullVersionList: short.brands.map(fullVersion),
    platformVersion: process.platform === 'linux' ? '' : release(), // Chromium keeps Linux's to itself
    architecture: process.arch.startsWith('arm') ? 'arm' : 'x86',
    bitness: process.arch.endsWith('64') ? '64' : '32',
    model: '',
    wow64: false,
  };
}

/** A page that poses as another browser names no brand. */
export const hidesBrand = (userAgent: string) => !/Chrome\/\d/.test(userAgent) || /Firefox\//.test(userAgent);

/**
 * Without the facts the browser names no brand, neither in requests nor to scripts. It gives the languages their weights
 * by itself.
 */
export function resolveIdentity(userAgent: string, languages: readonly string[], facts: BrowserFacts | null) {
  return {
    userAgent,
    ...(languages.length > 0 && { acceptLanguage: languages.join() }),
    ...(facts && !hidesBrand(userAgent) && { userAgentMetadata: facts }),
  };
}
