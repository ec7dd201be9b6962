// The sessions that the window may speak of: behind the privacy screen nothing gives the application away.

import { useEffect } from 'react';
import type { LiveViewSessionInfo } from '../../../../../shared/sharing/live-view-status';
import { usePrivacyScreenActive } from '../../../privacy/privacy-screen/privacy-screen-store';
import { useLiveViewSessions } from '../live-view-store';
import { watchLiveViewEnded } from './ended-toasts';

export function useLiveViewBannerSessions(): readonly LiveViewSessionInfo[] {
  const sessions = useLiveViewSessions();
  const isDisguised = usePrivacyScreenActive();
  useEffect(watchLiveViewEnded, []);
  return isDisguised
    ? []
    : sessions.filter(({ video, neutralReason }) => video !== 'neutral' || neutralReason !== 'privacy_screen');
}
