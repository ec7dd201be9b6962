// Hides everything of the services while the application is locked or its UI page has failed. The pages go on running.

import type { Gates } from '../gates/gates';
import type { Stage } from '../stage';
import type { ViewsDeps } from '../views-deps';
import type { FindInPage } from './find-in-page';
import type { HtmlFullscreen } from './html-fullscreen';
import type { Pictures } from './pictures';
import type { SwitchHold } from './switch-hold';

export type AppLockDeps = {
  application: Pick<ViewsDeps, 'log'>;
  stage: Stage;
  fullscreen: Pick<HtmlFullscreen, 'exitAll'>;
  switchHold: Pick<SwitchHold, 'setSwitchHold'>;
  find: Pick<FindInPage, 'end'>;
  gates: Pick<Gates, 'announceSoon'>;
  pictures: Pick<Pictures, 'forgetAll'>;
};

export function createAppLock(deps: AppLockDeps) {
  const { application, stage, fullscreen, switchHold } = deps;
  const { log } = application;

  return Object.freeze({
    setLocked(isLocked: boolean) {
      if (stage.isAppLocked === isLocked) return;
      deps.gates.announceSoon();
      stage.inOneGo(() => {
        stage.change({ isAppLocked: isLocked });
        if (!isLocked) return;
        deps.pictures.forgetAll();
        switchHold.setSwitchHold(null);
        stage.change({ comingId: null });
        fullscreen.exitAll('locked');
        deps.find.end();
      });
    },
    isLocked: () => stage.isAppLocked,

    /** The UI page shows its recovery screen, which nothing may cover. */
    suspendForUiFailure(hasFailed: boolean) {
      if (stage.uiSuspended === hasFailed || stage.isDisposed) return;
      log.warn(
        hasFailed ? 'antarmuka gagal: view layanan disembunyikan' : 'antarmuka pulih: view layanan boleh tampil lagi',
      );
      stage.inOneGo(() => {
        stage.change({ uiSuspended: hasFailed });
        if (!hasFailed) return;
        fullscreen.exitAll('ui_failure');
        switchHold.setSwitchHold(null);
      });
    },
  });
}
