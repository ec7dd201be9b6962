// Says in the tray and on the taskbar button that others see this screen.
import type { MainWindowController } from '../../window/main-window';
import type { DesktopParts } from '../desktop-parts';
import type { NeededFeatures } from '../feature';

export type SharingMarksDeps = {
  features: Pick<NeededFeatures, 'screenShare' | 'liveView' | 'privacyScreen'>;
  tray: DesktopParts['tray'];
  mainWindow: Pick<MainWindowController, 'setScreenShareOverlay'>;
};

export const createSharingMarks =
  ({ features, tray, mainWindow }: SharingMarksDeps) =>
  (): void => {
    const { screenShare, liveView, privacyScreen } = features;
    const { shares } = screenShare.status();
    tray.setScreenShare({ shares, onStop: (target) => screenShare.stopSharing(target) });
    tray.setLiveView(liveView.isActive());
    mainWindow.setScreenShareOverlay(shares.length > 0 && !privacyScreen.isActive());
  };
