// Reads the address of a website as people type it, with or without its scheme.
import { isLocalAddress } from '../../../shared/base/ip-addresses';

export type AddressProblem = 'empty' | 'invalid' | 'protocol';
export type AddressCheck = { ok: true; url: string } | { ok: false; reason: AddressProblem };

const HOST_AND_PORT = /^[^/:]+:\d+(?:[/?#]|$)/; // "localhost:3000" does not name a scheme
const SCHEME = /^[a-z][a-z\d+.-]*:/i;

/** A single word is more likely a slip than the name of a server, unless a scheme stands before it. */
const isFullHost = (host: string) => host === 'localhost' || host.startsWith('[') || host.includes('.');

/** Of this computer or its network, where programs seldom have a certificate. */
export const isLocalHost = (host: string) =>
  /(?:^|\.)localhost$/.test(host) || isLocalAddress(host.replace(/^\[|\]$/g, ''));

function schemeFor(text: string): 'http' | 'https' {
  const url = URL.canParse(`http://${text}`) ? new URL(`http://${text}`) : null;
  if (!url || url.port.endsWith('443')) return 'https';
  return isLocalHost(url.hostname) ? 'http' : 'https';
}

export function normalizeServiceUrl(typed: string): AddressCheck {
  const text = typed.trim();
  if (text === '') return { ok: false, reason: 'empty' };
  const hasScheme = SCHEME.test(text) && !HOST_AND_PORT.test(text);
  const address = hasScheme ? text : `${schemeFor(text)}://${text}`;
  if (/\s/.test(text) || !URL.canParse(address)) return { ok: false, reason: 'invalid' };

  const url = new URL(address);
  if (url.protocol !== 'http:' && url.protocol !== 'https:') return { ok: false, reason: 'protocol' };
  const isUsable = url.hostname !== '' && url.username === '' && url.password === '';
  return isUsable && (hasScheme || isFullHost(url.hostname))
    ? { ok: true, url: url.href }
    : { ok: false, reason: 'invalid' };
}
