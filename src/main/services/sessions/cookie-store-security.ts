// Decides whether the browser's cookie file is safe enough to hold sign-ins that would otherwise end with the browser.
import type { InsecureStoreReason } from '../../../shared/services/session-info';

export type CookieStoreVerdict = { secure: true } | { secure: false; reason: InsecureStoreReason };

const LINUX_OS_KEYRINGS = ['gnome_libsecret', 'kwallet', 'kwallet5', 'kwallet6'];

export type CookieStoreFacts = {
  platform: string;
  isPackaged: boolean;
  /** Linux: where the browser keeps the key of its cookies. */
  linuxBackend: string | null;
  linuxEncryptionAvailable: boolean;
  /** Only builds that are not packaged listen to it. */
  testSecure: boolean;
};

export function cookieStoreSecurity(facts: CookieStoreFacts): CookieStoreVerdict {
  const { platform, isPackaged, linuxBackend, linuxEncryptionAvailable, testSecure } = facts;
  const insecure = (reason: InsecureStoreReason) => ({ secure: false, reason }) as const;
  // The browser seals its cookies with the keyring however the application was built.
  if (testSecure && !isPackaged) return { secure: true };
  if (platform === 'win32' || platform === 'darwin') return { secure: true };
  if (platform !== 'linux') return insecure('unencrypted_build');
  if (linuxBackend === 'basic_text') return insecure('linux_basic_text');
  if (linuxBackend === null || !LINUX_OS_KEYRINGS.includes(linuxBackend)) return insecure('linux_unknown_backend');
  return linuxEncryptionAvailable ? { secure: true } : insecure('linux_basic_text');
}
