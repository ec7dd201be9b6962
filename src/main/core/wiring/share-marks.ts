// Shows in the tray and on the taskbar while others see something of this computer.
import { createEndings } from '../../../shared/base/endings';
import type { Unsubscribe } from '../../../shared/base/event';
import type { Logger } from '../../base/logging/log';
import type { TrayController } from '../../desktop/tray/tray-controller';
import type { TrayShare } from '../../desktop/tray/tray-menu';
import type { MainWindowController } from '../../desktop/window/main-window';

type Changing = { onChange(listener: () => void): Unsubscribe };

export type ShareMarksDeps = {
  features: {
    readonly screenShare: {
      status(): { readonly shares: readonly TrayShare[] };
      stopSharing(target: string): unknown;
    } & Changing;
    readonly liveView: { isActive(): boolean } & Changing;
    readonly privacyScreen: { isActive(): boolean } & Changing;
  };
  tray: Pick<TrayController, 'setLiveView' | 'setScreenShare'>;
  mainWindow: Pick<MainWindowController, 'setScreenShareOverlay'>;
  log: Logger;
};

export function followSharing({ features, tray, mainWindow, log }: ShareMarksDeps): Unsubscribe {
  const { screenShare, liveView, privacyScreen } = features;

  function readShares(): readonly TrayShare[] {
    try {
      return screenShare.status().shares;
    } catch (err) {
      log.warn('status berbagi layar tidak terbaca untuk indikator', { err });
      return [];
    }
  }

  async function stop(target: string) {
    try {
      await screenShare.stopSharing(target);
    } catch (err) {
      log.warn('hentikan berbagi layar gagal', { err });
    }
  }

  function showShares() {
    const shares = readShares();
    tray.setScreenShare(shares.length > 0 ? { shares, onStop: stop } : null);
    // Behind the privacy screen the window must look like something else.
    mainWindow.setScreenShareOverlay(shares.length > 0 && !privacyScreen.isActive());
  }
  const showLiveView = () => tray.setLiveView(liveView.isActive());

  const ends = [screenShare.onChange(showShares), privacyScreen.onChange(showShares), liveView.onChange(showLiveView)];
  showShares();
  showLiveView();
  return createEndings(ends).endAll;
}
