// The first script of every document in a popup of a service page: the guards work there as in the page itself.
import type { Core } from '../first-script/core';
import { answerDialogs } from '../first-script/dialogs';
import { whenGuardsStart } from '../first-script/guards';
import { followMedia } from '../first-script/media';
import { requestSettings } from '../first-script/page-settings';
import { answerPasskeys } from '../first-script/passkeys';

declare const pageHost: Core;

whenGuardsStart((guards) => {
  answerPasskeys(guards, pageHost);
  answerDialogs(guards, pageHost);
  followMedia(guards, pageHost, requestSettings(pageHost));
});
