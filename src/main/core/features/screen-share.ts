// Gives screen sharing a place in the application.
import type { ScreenShareService } from '../../sharing/screen-share/contract';
import { createScreenShareSubstitute } from '../../sharing/screen-share/substitute';
import { screenShareUiPart } from '../../sharing/screen-share/ui-part';
import type { Feature } from './feature';

export function wireScreenShare(): Feature<ScreenShareService, 'screenShare'> {
  const screenShare = createScreenShareSubstitute();
  return { service: screenShare, ui: screenShareUiPart(screenShare), start: screenShare.start, stop: screenShare.stop };
}
