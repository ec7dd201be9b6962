// Where the prices come from, and how many of them rose and fell.
import { ExternalLink } from 'lucide-react';
import { MARKET_SAMPLES, type MarketSnapshot } from '../../../../../shared/privacy/market';
import { getBridge } from '../../../../state/bridge/bridge';
import { usePrivacyScreenTranslator } from '../privacy-screen-translator';
import { Shimmer } from './placeholders';
import { topMovers } from './top-movers';

/** The core refuses while leaving takes the secret; a toast about that would give the game away. */
const openQuietly = (url: string) =>
  void getBridge()
    .invoke('app:openExternal', url)
    .catch(() => {});

/**
 * A null snapshot is the state before any data: the source is a shimmer, the counts are left out,
 * and only the disclaimer is there from the start.
 */
export function MarketFooter({ snapshot }: { snapshot: MarketSnapshot | null }) {
  const { t } = usePrivacyScreenTranslator();
  const tickers = snapshot?.tickers ?? [];
  // The number of tickers is passed as the limit so that it cannot cut either list short; the
  // footer wants the full counts, not just the top few.
  const { gainers, losers } = topMovers(tickers, tickers.length);
  const source = snapshot?.attribution;
  // Sample data goes by a translated name, real data by the name in its attribution. The link
  // opens the attribution's address in both cases. The empty fallback is not shown, since without
  // an attribution the shimmer takes the button's place.
  const name = snapshot?.source === MARKET_SAMPLES ? t('market.samples') : (source?.name ?? '');
  return (
    <footer className="flex h-8 shrink-0 items-center gap-4 whitespace-nowrap border-line border-t px-4 text-micro text-subtle">
      {source ? (
        <button
          type="button"
          aria-label={t('market.sourceLink', { name })}
          className="flex items-center gap-1 rounded-xs text-muted hover:underline"
          onClick={() => openQuietly(source.url)}
        >
          {t('market.source', { name })}
          <ExternalLink aria-hidden className="size-3" />
        </button>
      ) : (
        <Shimmer className="h-2 w-24" />
      )}
      <span className="truncate max-sm:hidden">{t('market.disclaimer')}</span>
      {tickers.length > 0 && (
        <span className="ml-auto tabular-nums">
          {t('market.marketBreadth', { up: gainers.length, down: losers.length })}
        </span>
      )}
    </footer>
  );
}
