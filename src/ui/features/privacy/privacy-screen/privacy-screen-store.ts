// What the page knows of the privacy screen, and the ways in and out of it.
import type { MarketInterval, MarketQuote, MarketView } from '../../../../shared/privacy/market';
import type {
  PrivacyExitAuth,
  PrivacyExitResult,
  PrivacyScreenStatus,
} from '../../../../shared/privacy/privacy-screen-status';
import { openSettingsAt } from '../../../logic/settings-focus/settings-focus';
import { toast } from '../../../logic/toasts/toast-queue';
import { getBridge } from '../../../state/bridge/bridge';
import { createUiStore } from '../../../state/store/ui-store';
import { getTranslator } from '../../../texts/ui-translator';

export type ChartType = 'candles' | 'line';
export type PrivacyScreenState = {
  /** Null until the core has told. */
  status: PrivacyScreenStatus | null;
  market: MarketView | null;
  loading: boolean;
  /** Null: the first of the watchlist. */
  selected: string | null;
  interval: MarketInterval;
  chartType: ChartType;
  /** Null: as the settings say. */
  quote: MarketQuote | null;
  exitPrompt: boolean;
};
export type ExitOutcome = PrivacyExitResult | { ok: false; reason: 'error'; retryAt: null };

export const usePrivacyScreenStore = createUiStore<PrivacyScreenState>({
  status: null,
  market: null,
  loading: false,
  selected: null,
  interval: '1h',
  chartType: 'candles',
  quote: null,
  exitPrompt: false,
});
const { getState, setState } = usePrivacyScreenStore;

export const isPrivacyScreenActive = () => getState().status?.active === true;
export const usePrivacyScreenActive = () => usePrivacyScreenStore(({ status }) => status?.active === true);

export const setPrivacyScreenStatus = (status: PrivacyScreenStatus) =>
  setState(status.active ? { status } : { status, exitPrompt: false });
export const setMarketChartType = (chartType: ChartType) => setState({ chartType });
export const openPrivacyScreenSetup = () => openSettingsAt('privacyScreen', 'privacyScreen.enabled');

function showPrivacyScreenError(error: unknown) {
  const { t } = getTranslator();
  if (getState().status?.available && !String(error).includes('invalid_argument')) {
    toast.error(t('privacyScreen.toast.failed'), error);
    return;
  }
  toast.info(t('privacyScreen.toast.disabled'), {
    id: 'privacy-disabled',
    action: { label: t('privacyScreen.toast.enable'), onClick: openPrivacyScreenSetup },
  });
}

async function ask(request: 'privacyScreen:enter' | 'privacyScreen:toggle'): Promise<boolean> {
  try {
    setPrivacyScreenStatus(await getBridge().invoke(request));
    return true;
  } catch (error) {
    showPrivacyScreenError(error);
    return false;
  }
}
export const enterPrivacyScreen = () => ask('privacyScreen:enter');
export const togglePrivacyScreen = () => ask('privacyScreen:toggle');

export async function exitPrivacyScreen(auth: PrivacyExitAuth | null): Promise<ExitOutcome> {
  try {
    const result = await getBridge().invoke('privacyScreen:exit', auth);
    if (result.ok) setPrivacyScreenStatus(result.status);
    return result;
  } catch {
    return { ok: false, reason: 'error', retryAt: null };
  }
}

export const openExitPrompt = () => setState({ exitPrompt: true });
export const cancelPrivacyScreenExit = () => setState({ exitPrompt: false });

export function requestPrivacyScreenExit() {
  if (getState().status?.exitRequiresAuth) openExitPrompt();
  else void exitPrivacyScreen(null);
}
