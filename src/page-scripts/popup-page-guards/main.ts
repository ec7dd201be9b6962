// Runs in all frames of a service's popups, in the page's own world, before the page's code.
import { guardDialogs } from '../page-world/dialog-guard';
import { guardFullscreen } from '../page-world/fullscreen-guard';
import { watchMedia } from '../page-world/media-guard';
import { guardPasskeys } from '../page-world/passkey-guard';
import { refusePictureWindows } from '../page-world/picture-window-guard';
import { meetFirstScript, startGuards } from '../page-world/start-guards';
import { hideUserAgentData } from '../page-world/user-agent-data';

hideUserAgentData();
startGuards([meetFirstScript, guardPasskeys, guardDialogs, guardFullscreen, refusePictureWindows, watchMedia]);
