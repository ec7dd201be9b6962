// Gives the privacy screen a place in the application.
import type { PrivacyScreen } from '../../privacy/privacy-screen/contract';
import { createPrivacyScreenSubstitute } from '../../privacy/privacy-screen/substitute';
import { privacyScreenUiPart } from '../../privacy/privacy-screen/ui-part';
import type { Feature, FeatureDeps } from './feature';

export function wirePrivacyScreen({ core, lang, now }: FeatureDeps): Feature<PrivacyScreen, 'privacyScreen'> {
  const privacyScreen = createPrivacyScreenSubstitute({ settings: core.settings, lang });
  return { service: privacyScreen, ui: privacyScreenUiPart(privacyScreen, now) };
}
