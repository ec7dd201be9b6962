// Without the privacy screen nothing ever covers the window.
import type { Lang } from '../../../shared/base/language';
import type { SettingsService } from '../../base/settings/settings-service';
import { markSubstitute, neverCalls, refusalsOf } from '../../base/substitutes/substitute';
import { refuseWith } from '../../base/substitutes/unavailable';
import type { PrivacyScreen } from './contract';

type SubstituteDeps = { settings: Pick<SettingsService, 'get'>; lang: () => Lang };

export const createPrivacyScreenSubstitute = ({ settings, lang }: SubstituteDeps): PrivacyScreen =>
  markSubstitute({
    ...refusalsOf('privacyScreen', refuseWith(lang)),
    status() {
      const { shortcut, global } = settings.get().privacyScreen;
      return {
        active: false,
        available: false,
        unavailableReason: 'disabled',
        since: null,
        exitRequiresAuth: false,
        shortcut: { accelerator: shortcut, global, registered: false, problem: null },
        heldNotifications: 0,
      };
    },
    isActive: () => false,
    requiresAuthNow: () => false,
    onChange: neverCalls,
    onExitRequested: neverCalls,
    onMarketChange: neverCalls,
  });
