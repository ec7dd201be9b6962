// The portal's pages, and which addresses from the account API may be opened in the person's browser.
import { PORTAL_PATHS, type PortalTarget } from '../../../../shared/online/account-contract';
import { isOnServer } from '../../../../shared/online/usual-origin';
import { USER_CODE_RE } from '../api/wire-formats';

export const portalUrl = (origin: string, target: PortalTarget) => origin + PORTAL_PATHS[target];

/** All that follows the origin; null on another origin, and with a user name or password. */
function restOf(address: string, origin: string): string | null {
  const url = address.length <= 400 ? URL.parse(address) : null;
  return url && isOnServer(url, origin) ? url.href.slice(url.origin.length) : null;
}

export const isDeviceUrl = (address: string, origin: string) => restOf(address, origin) === '/device';

export const isDeviceVerificationUrl = (address: string, origin: string, userCode: string) =>
  USER_CODE_RE.test(userCode) && restOf(address, origin) === `/device?code=${userCode}`;

export const isHandoffUrl = (address: string, origin: string) =>
  /^\/auth\/handoff#c=[\w-]{43}$/.test(restOf(address, origin) ?? '');
