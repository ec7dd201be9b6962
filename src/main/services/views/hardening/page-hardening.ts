// Keeps every page that the application ever makes on the web. The browser itself refuses new windows that nobody
// allowed and pages embedded as browser tags.
import type { Host } from '../../../../host/api';
import { isHttpUrl, safeOrigin } from '../../../base/addresses/address-policy';
import { createQuietLog } from '../../../base/limits/quiet-log';
import type { Logger } from '../../../base/logging/log';

/** Call it before the first page is made. */
export function installGlobalHardening(app: Pick<Host['app'], 'onPageCreated'>, log: Logger) {
  const quietLog = createQuietLog(log, Date.now);
  return app.onPageCreated((page) => {
    const stayOnWeb = ({ address, prevent }: { address: string; prevent(): void }) => {
      // The application's own page, which is not on the web, may load itself again.
      if (isHttpUrl(address) || address === page.url) return;
      prevent();
      quietLog.warn(String(page.id), 'navigasi non-http(s) ditolak', { target: safeOrigin(address) });
    };
    page.mayNavigate(stayOnWeb);
    page.mayRedirect(stayOnWeb);
  });
}
