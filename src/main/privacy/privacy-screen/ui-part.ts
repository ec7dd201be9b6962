// What the main window's page asks and hears of the privacy screen.
import { requestsFrom } from '../../base/ui-parts/requests-from';
import type { UiPartsOf } from '../../base/ui-parts/ui-parts';
import type { PrivacyScreen } from './contract';

export const privacyScreenUiPart = (screen: PrivacyScreen, now: () => number): UiPartsOf<'privacyScreen'> => ({
  privacyScreen: {
    requests: requestsFrom('privacyScreen', screen),
    events: {
      'privacyScreen:changed': screen.onChange,
      'privacyScreen:exitRequested': (push) =>
        screen.onExitRequested(() => push({ at: new Date(now()).toISOString() })),
      'privacyScreen:marketChanged': screen.onMarket,
    },
  },
});
