// Features whose stores must follow the core from the start, also before one of their screens is open. Each is started
// once, when the page connects to the core, and answers the function that ends it. Add yours to the list.

import type { UiBridge } from '../../shared/bridge/ui-bridge';
import { startCommandToasts } from '../features/assistant/activity/command-toasts';
import { startHvChatShellSync } from '../features/chat/shell/chat-shell-sync';
import { listenOpenUpdates } from '../features/online/updates/ready-toast';
import { followLock } from '../features/privacy/lock/lock-slot';
import { startPrivacyScreenSync } from '../features/privacy/privacy-screen/privacy-screen-sync';
import { startAccountAnnouncements } from '../logic/toasts/account-announcements';
import { accountStatusResource } from '../state/live-resources/account-status';
import { forgetTeamPinWithAccount } from '../state/live-resources/team-open';

function followAccount() {
  accountStatusResource.ensure();
  return startAccountAnnouncements();
}

export const FEATURE_SYNCS: ReadonlyArray<(bridge: UiBridge) => () => void> = [
  startCommandToasts,
  followAccount,
  followLock,
  startPrivacyScreenSync,
  startHvChatShellSync,
  listenOpenUpdates,
  forgetTeamPinWithAccount,
];
