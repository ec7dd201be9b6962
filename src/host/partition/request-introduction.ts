// Whom a request says that it comes from, where its page has not heard that yet: the browser would speak for itself.
import type { Headers } from '../api';
import { hidesBrand } from '../browser/process/browser-facts';
import { weighLanguages } from './region';

export type Speaker = { userAgent: string; languages: readonly string[]; browserUserAgent: string };

export const speaksAsBrowser = ({ userAgent, languages, browserUserAgent }: Speaker) =>
  languages.length === 0 && userAgent === browserUserAgent;

/** Null where nothing is missing. A page that has heard its languages names them in each request. */
export function introduceRequest(headers: Headers, { userAgent, languages, browserUserAgent }: Speaker) {
  const find = (wanted: string) => headers.find(([name]) => name.toLowerCase() === wanted)?.[1];
  const own: Array<readonly [string, string]> = [];
  if (languages.length > 0 && find('accept-language') === undefined) {
    own.push(['Accept-Language', weighLanguages(languages)]);
  }
  const isBrowsers = userAgent !== browserUserAgent && find('user-agent') === browserUserAgent;
  if (isBrowsers) own.push(['User-Agent', userAgent]);
  if (own.length === 0) return null;
  const isKept = (name: string) =>
    !isBrowsers || (name !== 'user-agent' && !(hidesBrand(userAgent) && name.startsWith('sec-ch-ua')));
  return [...headers.filter(([name]) => isKept(name.toLowerCase())), ...own];
}
