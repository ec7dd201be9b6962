// The dashboard's top bar: how fresh the prices are, their currency, and the way out.
import { ChartNoAxesCombined, Check, LogOut, RefreshCw } from 'lucide-react';
import { useEffect, useState } from 'react';
import { DEFAULT_PRIVACY_SHORTCUT } from '../../../../../shared/app/settings';
import { MARKET_QUOTES, type MarketQuote } from '../../../../../shared/privacy/market';
import { Button } from '../../../../kit/controls/button';
import { cn } from '../../../../kit/controls/class-names';
import { SegmentedControl } from '../../../../kit/controls/segmented-control';
import { Tooltip } from '../../../../kit/controls/tooltip';
import { primaryKey } from '../../../../logic/keyboard/key-labels';
import { useAppStore } from '../../../../state/store/app-store';
import { formatClock } from '../format/market-format';
import { loadMarketView } from '../market-loader';
import { requestPrivacyScreenExit, usePrivacyScreenStore } from '../privacy-screen-store';
import { usePrivacyScreenTranslator } from '../privacy-screen-translator';

/**
 * The refresh icon turns for at least this long.
 */
const REFRESH_MIN_SPIN_MS = 600;
/**
 * How long the check mark stays before the button is idle again.
 */
const REFRESH_DONE_MS = 1_800;
const QUOTE_OPTIONS = MARKET_QUOTES.map((value) => ({ value, label: value }));

/** An answer from the cache comes too quickly to be seen. */
function useRefresh() {
  // Goes from idle to busy on a click, then to done or straight back to idle, depending on what
  // the load brought.
  const [state, setState] = useState<'idle' | 'busy' | 'done'>('idle');
  useEffect(() => {
    if (state !== 'done') return;
    const timer = setTimeout(() => setState('idle'), REFRESH_DONE_MS);
    // Stops the timer when the state changes or the header goes away, so it cannot reset a later
    // refresh.
    return () => clearTimeout(timer);
  }, [state]);

  async function refresh() {
    // Clicks during a running refresh are ignored.
    if (state === 'busy') return;
    setState('busy');
    // Waits for the slower of the two: an answer after 20 ms still spins for 600, one after 900 ms
    // ends at 900.
    await Promise.all([loadMarketView(), new Promise((spun) => setTimeout(spun, REFRESH_MIN_SPIN_MS))]);
    // Read from the store after the wait, because values taken during render would be those from
    // before the load.
    const { market } = usePrivacyScreenStore.getState();
    // The check mark promises fresh prices, so it needs a snapshot that is not delayed.
    setState(market?.snapshot && !market.delayed ? 'done' : 'idle');
  }
  return [state, refresh] as const;
}

/**
 * Splits the accelerator into one label per key for the tooltip: Cmd+Shift+P becomes ⌘, Shift and
 * P. Parts without an entry in labels stay as they are. Until the status is known, the default
 * shortcut is shown.
 */
function useExitShortcutKeys(): string[] {
  const accelerator = usePrivacyScreenStore(({ status }) => status?.shortcut.accelerator ?? DEFAULT_PRIVACY_SHORTCUT);
  const labels: Record<string, string> = {
    Cmd: '⌘',
    CmdOrCtrl: useAppStore(({ appInfo }) => primaryKey(appInfo.platform)),
  };
  return accelerator.split('+').map((part) => labels[part] ?? part);
}

/**
 * Shows one of three states: no prices yet, delayed or live. Delayed wins over a refresh that has
 * just finished, so the two never appear together.
 */
function Freshness({ isJustRefreshed }: { isJustRefreshed: boolean }) {
  const { t, locale } = usePrivacyScreenTranslator();
  const market = usePrivacyScreenStore((state) => state.market);
  if (!market?.snapshot) return t('market.updatedNever');
  // The error picks the text of the tooltip; delayed prices without one get a general hint.
  const { snapshot, delayed, error, fetchedAt } = market;
  // Falls back to the time of the fetch when the snapshot's own time gives no text. If neither
  // does, the line is left out.
  const time = formatClock(snapshot.updated_at, locale) || formatClock(fetchedAt, locale);
  return (
    <>
      {delayed ? (
        <Tooltip content={t(error ? `market.errors.${error}` : 'market.delayedHint')} side="bottom">
          <button type="button" className="rounded-full bg-warning-soft px-2 py-0.5 font-medium text-warning">
            {t('market.delayed')}
          </button>
        </Tooltip>
      ) : (
        <span className="flex items-center gap-1.5 font-medium text-foreground">
          <span className="size-2 animate-breathe rounded-full bg-success [animation-duration:2.4s]" />
          {t('market.live')}
        </span>
      )}
      {isJustRefreshed && !delayed ? (
        <span className="flex items-center gap-1 text-success">
          <Check aria-hidden className="size-3.5" />
          {t('market.refreshed')}
        </span>
      ) : (
        time && <span className="tabular-nums max-md:hidden">{t('market.updated', { time })}</span>
      )}
    </>
  );
}

export function MarketHeader({ quote }: { quote: MarketQuote }) {
  const { t } = usePrivacyScreenTranslator();
  const [refreshState, refresh] = useRefresh();
  // The store's loading also covers loads started elsewhere, such as a new interval, while the
  // busy state adds the minimum spin after a quick answer.
  const isBusy = usePrivacyScreenStore((state) => state.loading) || refreshState === 'busy';
  // Another load may begin while the check mark is up; the button then returns to the spinning
  // icon, as busy goes before done there.
  const isDone = refreshState === 'done';
  const exitKeys = useExitShortcutKeys();

  return (
    <header className="flex h-14 shrink-0 items-center gap-3 border-line border-b px-4">
      <span className="flex size-8 shrink-0 items-center justify-center rounded-md bg-success/12 text-success">
        <ChartNoAxesCombined aria-hidden className="size-[18px]" />
      </span>
      <div className="min-w-0 flex-1">
        <h1 className="truncate font-semibold text-subtitle leading-5">{t('market.title')}</h1>
        <p className="truncate text-micro text-muted max-sm:hidden">{t('market.subtitle')}</p>
      </div>
      <div aria-live="polite" className="flex items-center gap-3 whitespace-nowrap text-caption text-muted">
        <Freshness isJustRefreshed={isDone} />
      </div>
      <SegmentedControl
        size="sm"
        label={t('market.quoteLabel')}
        value={quote}
        options={QUOTE_OPTIONS}
        onChange={(chosen) => void loadMarketView({ quote: chosen })}
      />
      <div className="flex gap-0.5">
        <Tooltip content={t('market.refresh')} side="bottom">
          <Button variant="ghost" size="icon" aria-label={t('market.refresh')} aria-busy={isBusy} onClick={refresh}>
            {isDone && !isBusy ? (
              <Check aria-hidden className="text-success" />
            ) : (
              <RefreshCw aria-hidden className={cn(isBusy && 'animate-spin')} />
            )}
          </Button>
        </Tooltip>
        <Tooltip content={t('market.exit')} keys={exitKeys} side="bottom" align="end">
          <Button variant="ghost" size="icon" aria-label={t('market.exit')} onClick={requestPrivacyScreenExit}>
            <LogOut aria-hidden />
          </Button>
        </Tooltip>
      </div>
    </header>
  );
}
