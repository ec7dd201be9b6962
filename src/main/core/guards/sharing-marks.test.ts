import assert from 'node:assert/strict';
import { test } from 'vitest';
import { createSharingMarks, type SharingMarksDeps } from './sharing-marks';

test('nothing on the taskbar tells of a shared screen while the privacy screen is on', () => {
  const share = { shareId: '1', instanceId: 'a', serviceName: 'Work', sourceKind: 'screen' };
  let shares = [share];
  let isPrivate = false;
  const marks: boolean[] = [];
  const showSharing = createSharingMarks({
    features: {
      screenShare: { status: () => ({ enabled: true, shares }), stopSharing() {} },
      liveView: { isActive: () => false },
      privacyScreen: { isActive: () => isPrivate },
    } as unknown as SharingMarksDeps['features'],
    tray: { setScreenShare() {}, setLiveView() {} } as unknown as SharingMarksDeps['tray'],
    mainWindow: { setScreenShareOverlay: (isActive) => void marks.push(isActive) },
  });
  showSharing();
  isPrivate = true;
  showSharing();
  isPrivate = false;
  shares = [];
  showSharing();
  assert.deepEqual(marks, [true, false, false]);
});
