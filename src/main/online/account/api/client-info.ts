// How this computer introduces itself at a sign-in; the portal shows it to the person who allows it.
import { hostname, release, type } from 'node:os';
import type { App } from '../../../../host/api';
import { attempt } from '../../../../shared/base/attempt';
import { printableLabel } from '../../../../shared/base/clean-text';
import { APP_NAME, APP_VERSION_PATTERN } from '../../../../shared/base/identifiers';

export type AppFacts = Pick<App, 'platform' | 'arch' | 'version'>;
export type ClientInfo = ReturnType<typeof clientInfo>;

const PLATFORM_NAMES = { win32: 'Windows', darwin: 'macOS', linux: 'Linux' };

/**
 * Each value read from the system has a substitute, so a sign-in is not held up by an odd
 * computer. If the host name cannot be read or has nothing printable, a win32 machine is called by
 * APP_NAME followed by "(Windows)". A malformed version is sent as 0.0.0, not left out.
 */
export const clientInfo = ({ platform, arch, version }: AppFacts) => ({
  name:
    printableLabel(
      attempt(hostname, () => ''),
      128,
    ) || `${APP_NAME} (${PLATFORM_NAMES[platform]})`,
  platform,
  arch: printableLabel(arch, 16) || 'unknown',
  app_version: APP_VERSION_PATTERN.test(version) ? version : '0.0.0',
  os_version: printableLabel(`${type()} ${release()}`, 64) || null,
});
