// What the browser must know before it starts.
import type { Host } from '../../../host/api';
import type { TestOverrides } from '../../base/development/test-overrides';
import type { Logger } from '../../base/logging/log';
import type { SettingsService } from '../../base/settings/settings-service';
import { registerAppSchemePrivileges } from '../../desktop/app-pages/page-server';
import { applySpellCheck } from '../../desktop/spelling/spell-check';
import { applyLook } from '../../desktop/window/theme-colors';
import { disableDnsPrefetch } from '../../privacy/network/platform/dns-prefetch';
import { installGlobalHardening } from '../../services/views/hardening/page-hardening';
import { allowLocalRelay, turnOffOcclusion } from './browser-features';

export type PrepareBrowserDeps = {
  host: Pick<Host, 'app' | 'secrets' | 'spelling' | 'theme'>;
  environment: Readonly<Record<string, string | undefined>>;
  overrides: Pick<TestOverrides, 'plaintextSecrets'>;
  settings: Pick<SettingsService, 'get'>;
  /** The release brings it. */
  hasOwnServer: boolean;
  log: Logger;
};

export function prepareBrowser({
  host,
  environment,
  overrides,
  settings,
  hasOwnServer,
  log,
}: PrepareBrowserDeps): void {
  const { app, secrets, spelling, theme } = host;
  applyLook(settings.get(), theme); // for the window's first frame
  applySpellCheck(settings.get(), spelling);
  if (!settings.get().hardwareAcceleration) app.disableHardwareAcceleration();
  if (overrides.plaintextSecrets) {
    log.warn('UJI: rahasia disegel dengan kunci uji');
    secrets.useTestKey();
  }
  turnOffOcclusion(app, environment);
  allowLocalRelay(app, environment, hasOwnServer);
  disableDnsPrefetch(app);
  app.enablePageSandbox();
  registerAppSchemePrivileges(app);
  installGlobalHardening(app, log.child('pages'));
  try {
    app.startCrashReporter({ compress: true });
  } catch (err) {
    log.warn('crashReporter lokal tidak terpasang; minidump tidak dicatat', { err });
  }
}
