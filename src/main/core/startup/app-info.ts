// What the page may know about the running application.

import type { Host } from '../../../host/api';
import type { AppInfo } from '../../../shared/app/app-info';
import { type Environment, resolveAccountUrls } from '../../online/account/account-urls';
import { lockFilePath } from '../../privacy/lock/lock-file';

/** Once the browser runs: some of it is known only then. */
export const describeApplication = (
  { app, secrets }: Pick<Host, 'app' | 'secrets'>,
  userData: string,
  environment: Environment,
): AppInfo => ({
  name: app.name,
  version: app.version,
  platform: app.platform,
  arch: app.arch,
  hostVersion: app.hostVersion,
  chrome: app.browserVersion,
  isPackaged: app.isPackaged,
  locale: app.locale,
  lockFilePath: lockFilePath(userData),
  portalHost: new URL(resolveAccountUrls(app.isPackaged, environment).app).host,
  secureStorage: secrets.isAvailable(),
  effectsLite: !app.hasHardwareAcceleration,
});
