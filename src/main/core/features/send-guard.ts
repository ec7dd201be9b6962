// Gives the send guard a place in the application.
import type { SendGuard } from '../../assistant/send-guard/contract';
import { createSendGuardSubstitute } from '../../assistant/send-guard/substitute';
import { sendGuardUiPart } from '../../assistant/send-guard/ui-part';
import type { Feature, FeatureDeps } from './feature';

export function wireSendGuard({ lang }: FeatureDeps): Feature<SendGuard, 'sendGuard'> {
  const sendGuard = createSendGuardSubstitute({ lang });
  return { service: sendGuard, ui: sendGuardUiPart(sendGuard), start: sendGuard.start, stop: sendGuard.stop };
}
