// Runs in all frames of a service's page, in the page's own world, before the page's code.
import { guardDialogs } from '../page-world/dialog-guard';
import { guardFullscreen } from '../page-world/fullscreen-guard';
import { watchMedia } from '../page-world/media-guard';
import { replaceNotifications, shareNotifications } from '../page-world/notification-guard';
import { guardPasskeys } from '../page-world/passkey-guard';
import { refusePictureWindows } from '../page-world/picture-window-guard';
import { meetFirstScript, startGuards } from '../page-world/start-guards';
import { hideUserAgentData } from '../page-world/user-agent-data';
import { followVisibility } from '../page-world/visibility-guard';

hideUserAgentData();
shareNotifications();
// The passkeys' guard reads what the page sees of its visibility, so that comes first.
startGuards([
  followVisibility,
  meetFirstScript,
  guardPasskeys,
  guardDialogs,
  replaceNotifications,
  guardFullscreen,
  refusePictureWindows,
  watchMedia,
]);
