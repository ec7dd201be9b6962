// What the screens say about network profiles and where they lead.
import type { Lang } from '../../../shared/base/language';
import type { NetworkProfile, NetworkProfileType } from '../../../shared/privacy/network-profile';
import { localeOf } from '../../texts/translator';

const isCountryCode = (code: string) => /^[a-z]{2}$/i.test(code);
const REGIONAL_A = 0x1f1e6;

/** Two letters become the flag of that country. */
export function countryFlag(code: string): string {
  if (!isCountryCode(code)) return '';
  const letters = [...code.toUpperCase()].map((letter) => REGIONAL_A + letter.charCodeAt(0) - 'A'.charCodeAt(0));
  return String.fromCodePoint(...letters);
}

const regionNames = new Map<Lang, Intl.DisplayNames>();

export function regionName(code: string, lang: Lang): string {
  if (!isCountryCode(code)) return code;
  try {
    const names = regionNames.get(lang) ?? new Intl.DisplayNames(localeOf(lang), { type: 'region', fallback: 'code' });
    regionNames.set(lang, names);
    return names.of(code.toUpperCase()) || code;
  } catch {
    return code; // a browser without the names
  }
}

export function latencyGrade(ms: number | null | undefined): 'good' | 'ok' | 'slow' | 'unknown' {
  if (typeof ms !== 'number' || !Number.isFinite(ms)) return 'unknown';
  if (ms < 150) return 'good';
  return ms < 500 ? 'ok' : 'slow';
}

const TYPE_LABELS: Record<NetworkProfileType, string> = {
  http: 'HTTP',
  https: 'HTTPS',
  socks5: 'SOCKS5',
  wireguard: 'WireGuard',
};
export const proxyTypeLabel = (type: NetworkProfileType) => TYPE_LABELS[type];

type Endpoint = Pick<NetworkProfile, 'type' | 'host' | 'port'> & {
  wireguard: Pick<NonNullable<NetworkProfile['wireguard']>, 'endpoint'> | null;
};

/** "proxy.example:8080"; empty when the profile names none. */
export function endpointText({ type, host, port, wireguard }: Endpoint): string {
  if (type === 'wireguard') return wireguard?.endpoint ?? '';
  if (!host) return '';
  const name = host.includes(':') ? `[${host}]` : host;
  return port ? `${name}:${port}` : name;
}
