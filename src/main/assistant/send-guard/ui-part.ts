// What the main window's page asks and hears of the send guard.
import { requestsFrom } from '../../base/ui-parts/requests-from';
import type { UiPartsOf } from '../../base/ui-parts/ui-parts';
import type { SendGuard } from './contract';

export const sendGuardUiPart = (sendGuard: SendGuard): UiPartsOf<'sendGuard'> => ({
  sendGuard: {
    requests: requestsFrom('sendGuard', sendGuard),
    events: {
      'sendGuard:changed': (push) => sendGuard.onChange(() => push(sendGuard.status())),
    },
  },
});
