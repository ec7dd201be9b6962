// Keeps the page's picture of the privacy screen in step with the core.
import { createEndings } from '../../../../shared/base/endings';
import type { UiBridge } from '../../../../shared/bridge/ui-bridge';
import { cleanErrorText } from '../../../state/bridge/error-text';
import { REQUEST_TIMEOUT_MS, retryDelayMs } from '../../../state/bridge/first-reads';
import { withTimeout } from '../../../state/bridge/with-timeout';
import { useAppStore } from '../../../state/store/app-store';
import { applyMarketView, loadMarketView } from './market-loader';
import { openExitPrompt, setPrivacyScreenStatus, usePrivacyScreenStore } from './privacy-screen-store';

export function startPrivacyScreenSync(bridge: UiBridge) {
  let retryTimer: ReturnType<typeof setTimeout> | undefined;
  let isEnded = false;
  const isWanted = () => !isEnded && usePrivacyScreenStore.getState().status === null; // an event is newer

  /** The window stays empty until the status is known. */
  async function readStatus(retriesSoFar: number) {
    if (!isWanted()) return;
    try {
      const status = await withTimeout(bridge.invoke('privacyScreen:status'), REQUEST_TIMEOUT_MS);
      if (isWanted()) setPrivacyScreenStatus(status);
    } catch (error) {
      if (!isWanted()) return;
      console.warn(`[boot] privacyScreen:status gagal: ${cleanErrorText(error)}`);
      retryTimer = setTimeout(readStatus, retryDelayMs(retriesSoFar), retriesSoFar + 1);
    }
  }

  const endings = createEndings([
    usePrivacyScreenStore.subscribe(({ status }, previous) => {
      if (status?.active && !previous.status?.active) void loadMarketView();
    }),
    // What was chosen on the dashboard must not outvote a later change of the settings.
    useAppStore.subscribe(({ settings: { privacyScreen: next } }, { settings: { privacyScreen: previous } }) => {
      const { selected } = usePrivacyScreenStore.getState();
      if (next.quote !== previous.quote) usePrivacyScreenStore.setState({ quote: null });
      const isRemoved =
        selected !== null && previous.watchlist.includes(selected) && !next.watchlist.includes(selected);
      if (isRemoved) usePrivacyScreenStore.setState({ selected: null });
    }),
    bridge.on('privacyScreen:changed', setPrivacyScreenStatus),
    bridge.on('privacyScreen:marketChanged', applyMarketView),
    bridge.on('privacyScreen:exitRequested', openExitPrompt),
  ]);
  void readStatus(0);

  return () => {
    isEnded = true;
    clearTimeout(retryTimer);
    endings.endAll();
  };
}
