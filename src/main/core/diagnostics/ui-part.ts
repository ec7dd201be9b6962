// What the main window's page asks and hears of the diagnostics.
import { requestsFrom } from '../../base/ui-parts/requests-from';
import type { UiPartsOf } from '../../base/ui-parts/ui-parts';
import type { Diagnostics } from './diagnostics';

export const diagnosticsUiPart = (diagnostics: Diagnostics): UiPartsOf<'diagnostics'> => ({
  diagnostics: {
    requests: requestsFrom('diagnostics', diagnostics),
    notices: { 'diagnostics:noticeShown': diagnostics.noteNoticeShown },
    events: { 'diagnostics:changed': diagnostics.onChange },
  },
});
