// The first script of every document that a service's view loads: makes the page a part of the application. It runs
// before the page's own code, which cannot see it.
import type { ServiceHello } from '../../shared/services/page-messages';
import type { Core } from '../first-script/core';
import { answerDialogs } from '../first-script/dialogs';
import { whenGuardsStart } from '../first-script/guards';
import { followMedia } from '../first-script/media';
import { requestSettings } from '../first-script/page-settings';
import { answerPasskeys } from '../first-script/passkeys';
import { runAll } from '../first-script/run-all';
import { forwardLiveViewDialogs } from './live-view-dialogs';
import { LOGIN_DETECTORS, startLoginWatcher } from './login-watcher';
import { forwardNotifications } from './notifications';
import { restoreSessionStorage } from './session-restore';
import { countDomUnreadWithUnit, DOM_OBSERVE_ROOTS } from './unread-counters';
import { startUnreadWatcher } from './unread-watcher';
import { startVisibilitySync } from './visibility';

declare const pageHost: Core;

const settings = requestSettings(pageHost);

runAll([
  () => restoreSessionStorage(pageHost),
  () => forwardLiveViewDialogs(pageHost),
  () =>
    whenGuardsStart((guards) =>
      runAll([
        () => startVisibilitySync(guards, pageHost),
        () => answerPasskeys(guards, pageHost),
        () => answerDialogs(guards, pageHost),
        () => forwardNotifications(guards, pageHost),
        () => followMedia(guards, pageHost, settings),
      ]),
    ),
  () => void settings.then((known) => known && watchPage(known)),
]);

/** Starts what only some services need. */
function watchPage({ unread, loginDetector }: ServiceHello) {
  if (unread.kind === 'dom') {
    const { id, zeroStableMs } = unread;
    startUnreadWatcher({
      read: () => countDomUnreadWithUnit(id, document),
      report: ({ count, unit }) => pageHost.send('svc:unread', unit ? [count, unit] : [count]),
      findParts: () => [document.head, document.querySelector(DOM_OBSERVE_ROOTS[id] ?? 'none')],
      zeroStableMs,
    });
  }
  const detect = loginDetector === null ? undefined : LOGIN_DETECTORS[loginDetector];
  if (detect)
    startLoginWatcher(
      () => detect(document),
      (isSignedIn) => pageHost.send('svc:loggedIn', [isSignedIn]),
    );
}
