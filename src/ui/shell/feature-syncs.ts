// Features whose stores must follow the core from the start, also before one of their screens is open. Each is started
// once, when the page connects to the core, and answers the function that ends it. Add yours to the list.
import type { UiBridge } from '../../shared/ui-records/ui-bridge';
import { accountStatusResource } from '../live-resources/account-status';
import { startAccountAnnouncements } from '../toasts/account-announcements';

function followAccount() {
  accountStatusResource.ensure();
  return startAccountAnnouncements();
}

export const FEATURE_SYNCS: ReadonlyArray<(bridge: UiBridge) => () => void> = [followAccount];
