import assert from 'node:assert/strict';
import { test } from 'vitest';
import { createEvent } from '../../../shared/base/event';
import { nullLogger } from '../../base/logging/logger';
import type { TrayScreenShare } from '../../desktop/tray/tray-controller';
import { followSharing } from './share-marks';

test('a shared screen shows in the tray, and on the taskbar only while the window looks like itself', async () => {
  const changed = createEvent<void>((error) => assert.fail(String(error)));
  const share = { shareId: 'share-1', serviceName: 'Meetings' };
  const state = { shares: [share], isPrivacyActive: false, isWatched: true };
  const shown = { tray: null as TrayScreenShare | null, overlay: false, liveView: false };
  const stop = followSharing({
    features: {
      screenShare: {
        status: () => ({ shares: state.shares }),
        async stopSharing() {
          throw new Error('the page is gone');
        },
        onChange: changed.on,
      },
      liveView: { isActive: () => state.isWatched, onChange: changed.on },
      privacyScreen: { isActive: () => state.isPrivacyActive, onChange: changed.on },
    },
    tray: {
      setScreenShare: (next) => void (shown.tray = next),
      setLiveView: (isActive) => void (shown.liveView = isActive),
    },
    mainWindow: { setScreenShareOverlay: (isActive) => void (shown.overlay = isActive) },
    log: nullLogger,
  });
  const look = () => [shown.tray?.shares, shown.overlay, shown.liveView];
  assert.deepEqual(look(), [[share], true, true]);
  await shown.tray?.onStop(share.shareId); // what fails is logged, and the menu lives on

  state.isPrivacyActive = true;
  changed.emit();
  assert.deepEqual(look(), [[share], false, true]);

  Object.assign(state, { shares: [], isWatched: false });
  changed.emit();
  assert.deepEqual(look(), [undefined, false, false]);

  stop();
  state.isWatched = true;
  changed.emit();
  assert.equal(shown.liveView, false);
});
