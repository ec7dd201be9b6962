// Gives updates a place in the application. A source checkout, for example, never has any.
import type { UpdateService } from '../../online/updater/contract';
import { detectDisabledReason, readReleaseFacts, testFeedUrl } from '../../online/updater/release-facts';
import { updatesUiPart } from '../../online/updater/ui-part';
import { createUpdateService } from '../../online/updater/update-service';
import type { Feature, FeatureDeps } from './feature';

export function wireUpdates(deps: FeatureDeps): Feature<UpdateService, 'updates'> {
  const { host, servers, environment, userData, core, showWindow, lang, now } = deps;
  const { isPackaged, platform, appFolder, version, onProcessEnding, onSecondInstance } = host.app;
  const log = deps.log.child('updater');

  const release = readReleaseFacts(appFolder);
  const testFeed = testFeedUrl(isPackaged, environment, (message) => log.warn(message));
  const updates = createUpdateService({
    disabledReason: testFeed
      ? null
      : detectDisabledReason({ isPackaged, platform, appFolder, env: environment, release }),
    async loadUpdater(parts) {
      const { wireUpdater } = await import('./updater');
      const feed = { url: testFeed ?? servers.updateFeed ?? release?.feedUrl ?? '', keys: release?.keys ?? [] };
      return wireUpdater(deps, { parts, feed, log });
    },
    site: servers.site,
    currentVersion: version,
    userData,
    settings: core.settings,
    lang,
    now,
    log,
  });

  function start() {
    updates.start();
    onSecondInstance(updates.noteWindowWanted);
    onProcessEnding(() => void updates.installOnQuit());
  }
  return { service: updates, ui: updatesUiPart(updates, showWindow), start };
}
