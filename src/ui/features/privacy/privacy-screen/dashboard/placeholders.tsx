// What the dashboard shows while it has no prices.
import { ChartNoAxesCombined, RefreshCw } from 'lucide-react';
import type { MarketError, MarketQuote } from '../../../../../shared/privacy/market';
import { Button } from '../../../../kit/controls/button';
import { cn } from '../../../../kit/controls/class-names';
import { loadMarketView } from '../market-loader';
import { usePrivacyScreenTranslator } from '../privacy-screen-translator';

/**
 * The caller must give the height through `className`: the moving band is positioned absolutely
 * and adds none of its own. `overflow-hidden` cuts the band off at the edges of the block.
 */
export const Shimmer = ({ className }: { className: string }) => (
  <div aria-hidden className={cn('relative overflow-hidden rounded-lg bg-hover', className)}>
    <div className="absolute inset-y-0 w-2/5 animate-shimmer bg-linear-to-r from-transparent via-hover to-transparent [animation-duration:1.6s]" />
  </div>
);

/**
 * Shared by the loading skeleton and the loaded dashboard, so the two lower cards keep their
 * columns when prices take the place of the shimmers.
 */
export const LOWER_GRID_CLASS = 'grid shrink-0 gap-4 xl:grid-cols-[1.6fr_1fr]';

/**
 * The shimmers are hidden from assistive technology, so the label on the status element is all
 * that it is told.
 */
export function MarketLoadingSkeleton() {
  const { t } = usePrivacyScreenTranslator();
  return (
    <div role="status" aria-label={t('market.loading')} className="flex flex-col gap-4">
      <div className="flex h-[72px] items-center gap-3">
        <Shimmer className="size-11 rounded-full" />
        <div className="flex flex-col gap-2">
          <Shimmer className="h-3 w-28" />
          <Shimmer className="h-6 w-52" />
        </div>
      </div>
      <Shimmer className="h-[336px]" />
      <div className={LOWER_GRID_CLASS}>
        <Shimmer className="h-[250px]" />
        <Shimmer className="h-[250px]" />
      </div>
    </div>
  );
}

export function MarketEmptyState({ error, quote }: { error: MarketError | null; quote: MarketQuote }) {
  const { t } = usePrivacyScreenTranslator();
  // Switching to IDR is offered only where it can change something. 'unavailable' with USDT gives
  // 'quoteUnavailable'; the same error with IDR, or any other error or none, gives 'empty' and a
  // plain reload that keeps the current choices. The word is also the start of the title's and the
  // body's text keys, so renaming it means renaming those.
  const kind = error === 'unavailable' && quote !== 'IDR' ? 'quoteUnavailable' : 'empty';
  return (
    <div className="m-auto flex max-w-sm flex-col items-center gap-1.5 text-center">
      <ChartNoAxesCombined aria-hidden className="mb-2 size-9 text-subtle" />
      <h2 className="font-semibold text-subtitle">{t(`market.${kind}Title`, { quote })}</h2>
      <p className="mb-3 text-body-sm text-muted">{t(`market.${kind}Body`, { quote })}</p>
      {kind === 'empty' ? (
        <Button onClick={() => void loadMarketView()}>
          <RefreshCw aria-hidden />
          {t('market.refresh')}
        </Button>
      ) : (
        <Button onClick={() => void loadMarketView({ quote: 'IDR' })}>{t('market.showIdr')}</Button>
      )}
    </div>
  );
}
