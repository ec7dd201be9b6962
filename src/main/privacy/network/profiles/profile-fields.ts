// The rules for the single fields of a profile.
import { attempt } from '../../../../shared/base/attempt';
import { codePointLength } from '../../../../shared/base/identifiers';
import { normalizeName } from '../../../../shared/base/names';
import { MAX_PROFILE_NAME_CHARS, type ProxyScheme } from '../../../../shared/privacy/network-profile';
import { isHostname, MAX_HOST_CHARS, normalizeHostname, parseIp, withoutBrackets } from './address-forms';
import { ProfileValidationError } from './profile-validation-error';

const SOCKS_MAX_BYTES = 255; // the protocol has one byte for each length
const HTTP_PASSWORD_MAX_BYTES = 1_024;
/**
 * Line breaks are among these, and so are the two Unicode separators that are not in the class Cc.
 */
const CONTROL = /[\p{Cc}\u2028\u2029]/u;

/**
 * The length counts code points, so an emoji outside the basic plane is one and not two.
 */
export function normalizeProfileName(given: string): string | null {
  const name = normalizeName(given);
  return name !== '' && codePointLength(name) <= MAX_PROFILE_NAME_CHARS ? name : null;
}

export function normalizeProxyHost(given: string): string | null {
  const host = given.trim();
  if (host.length > MAX_HOST_CHARS) return null;
  // The brackets come off only for the attempt as an address: "[::1]" becomes "::1", while
  // "[host]" fails as a name and gives null.
  return parseIp(withoutBrackets(host))?.canonical ?? (isHostname(host) ? normalizeHostname(host) : null);
}

export function normalizeTimezone(given: string): string | null {
  const timeZone = given.trim();
  if (!/^[A-Za-z][\w+/-]{0,63}$/.test(timeZone)) return null; // an offset such as "+07" is no zone
  // Intl throws for a zone it does not know, which becomes null here. For a known one it gives its
  // own spelling: "asia/jakarta" turns into "Asia/Jakarta".
  return attempt(
    () => new Intl.DateTimeFormat('en', { timeZone }).resolvedOptions().timeZone,
    () => null,
  );
}

export function checkUsername(username: string | null, type: ProxyScheme): string | null {
  if (username === null) return null;
  // HTTP Basic joins name and password with a colon, so one in the name would move the border.
  // SOCKS5 sends the two apart.
  const hasSeparator = type !== 'socks5' && username.includes(':');
  // Bytes are counted, not characters: "é" takes two.
  if (Buffer.byteLength(username) > SOCKS_MAX_BYTES || CONTROL.test(username) || hasSeparator) {
    throw new ProfileValidationError('val.username');
  }
  return username;
}

/**
 * Throws instead of trimming or cutting: a password is returned exactly as given.
 */
export function checkPassword(password: string, type: ProxyScheme): string {
  const maxBytes = type === 'socks5' ? SOCKS_MAX_BYTES : HTTP_PASSWORD_MAX_BYTES;
  if (Buffer.byteLength(password) > maxBytes || CONTROL.test(password))
    throw new ProfileValidationError('val.password');
  return password;
}
