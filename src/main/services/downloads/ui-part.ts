// What the main window's page asks of the downloads, and what it hears of them.

import { requestsFrom } from '../../base/ui-parts/requests-from';
import type { UiPartsOf } from '../../base/ui-parts/ui-parts';
import type { DownloadManager } from './download-manager';

export const downloadsUiPart = (downloads: DownloadManager): UiPartsOf<'downloads'> => ({
  downloads: {
    requests: requestsFrom('downloads', downloads),
    events: { 'downloads:changed': downloads.onChange },
  },
});
