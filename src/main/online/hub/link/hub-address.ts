// Where the hub is, and how this computer introduces itself there.
import { printableLabel } from '../../../../shared/base/clean-text';
import { APP_NAME, PRODUCTION_HUB_URL } from '../../../../shared/base/identifiers';

/** Only a development build can be pointed elsewhere. */
export function resolveHubUrl(isPackaged: boolean, environment: Readonly<Record<string, string | undefined>>): string {
  const value = isPackaged ? '' : (environment['HV_HUB_URL']?.trim() ?? '');
  if (value === '') return PRODUCTION_HUB_URL;
  const url = URL.parse(value);
  if (!url || !/^https?:$/.test(url.protocol)) throw new Error(`HV_HUB_URL tidak valid: ${value}`);
  return url.origin;
}

/** The device's token never travels to such an address. One on this computer passes no network. */
export function insecureHub(hubUrl: string, isPackaged: boolean): boolean {
  const { protocol, hostname } = URL.parse(hubUrl) ?? {};
  return protocol !== 'https:' && (protocol !== 'http:' || (isPackaged && hostname !== '127.0.0.1'));
}

export function wsUrlFor(hubUrl: string): string {
  const url = new URL('/v1/device/ws', hubUrl);
  url.protocol = url.protocol === 'http:' ? 'ws:' : 'wss:';
  return url.href;
}

export const userAgentOf = ({ version, platform, arch }: { version: string; platform: string; arch: string }) =>
  printableLabel(`${APP_NAME}/${version} (${platform}; ${arch})`.replace(/[^ -~]/g, ''), 128);
