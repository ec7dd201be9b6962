// Which assets the dashboard shows, and in which currency.
import { Plus, RotateCcw, X } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import { DEFAULT_WATCHLIST, MARKET_SYMBOL_PATTERN, MAX_WATCHLIST } from '../../../../../shared/app/settings';
import { effectiveWatchlist, MARKET_QUOTES } from '../../../../../shared/privacy/market';
import { Button } from '../../../../kit/controls/button';
import { Callout } from '../../../../kit/controls/callout';
import { InfoTip } from '../../../../kit/controls/info-tip';
import { SelectField } from '../../../../kit/controls/select-field';
import { TextInput } from '../../../../kit/controls/text-input';
import { SettingsStack } from '../../../../kit/settings-pages/settings-page-header';
import { SettingAnchor, SettingRow } from '../../../../kit/settings-widgets/setting-row';
import { SettingsSection } from '../../../../kit/settings-widgets/settings-section';
import { updateSettings } from '../../../../logic/actions/settings';
import { useAppStore } from '../../../../state/store/app-store';
import { usePrivacyScreenTranslator } from '../privacy-screen-translator';

const MAX_SYMBOL_LENGTH = 10;

const setWatchlist = (symbols: readonly string[]) =>
  void updateSettings({ privacyScreen: { watchlist: [...symbols] } });

function checkSymbol(symbol: string, symbols: readonly string[]) {
  if (!MARKET_SYMBOL_PATTERN.test(symbol)) return 'symbolInvalid';
  if (symbols.includes(symbol)) return 'symbolDuplicate';
  return symbols.length >= MAX_WATCHLIST ? 'watchlistFull' : null;
}

function WatchlistEditor({ symbols }: { symbols: readonly string[] }) {
  const { t } = usePrivacyScreenTranslator();
  const [typed, setTyped] = useState('');
  const [problem, setProblem] = useState<ReturnType<typeof checkSymbol>>(null);
  const wanted = typed.trim();
  const isFull = symbols.length >= MAX_WATCHLIST;

  function add(event: FormEvent) {
    event.preventDefault();
    const found = checkSymbol(wanted, symbols);
    setProblem(found);
    if (found) return;
    setTyped('');
    setWatchlist([...symbols, wanted]);
  }

  return (
    <div className="flex flex-col gap-3">
      <ul className="flex flex-wrap gap-1.5">
        {symbols.map((symbol) => (
          <li
            key={symbol}
            className="flex items-center rounded-md border border-line bg-raised py-0.5 pr-0.5 pl-2.5 font-medium text-caption"
          >
            {symbol}
            <Button
              variant="ghost"
              size="icon-xs"
              aria-label={t('settings.removeSymbol', { symbol })}
              disabled={symbols.length === 1}
              onClick={() => setWatchlist(symbols.filter((other) => other !== symbol))}
            >
              <X aria-hidden />
            </Button>
          </li>
        ))}
      </ul>
      <form className="flex flex-wrap gap-2" onSubmit={add}>
        <TextInput
          aria-label={t('settings.addSymbol')}
          aria-invalid={problem !== null}
          placeholder={t('settings.addSymbolPlaceholder')}
          spellCheck={false}
          className="w-40"
          disabled={isFull}
          value={typed}
          onChange={({ target }) => {
            setTyped(target.value.toUpperCase().slice(0, MAX_SYMBOL_LENGTH));
            setProblem(null);
          }}
        />
        <Button type="submit" disabled={isFull || wanted === ''}>
          <Plus aria-hidden />
          {t('settings.add')}
        </Button>
        {symbols.join() !== DEFAULT_WATCHLIST.join() && (
          <Button variant="ghost" onClick={() => setWatchlist(DEFAULT_WATCHLIST)}>
            <RotateCcw aria-hidden />
            {t('settings.resetWatchlist')}
          </Button>
        )}
      </form>
      {problem && (
        <p role="alert" className="text-caption text-danger">
          {t(`settings.${problem}`, { symbol: wanted, max: MAX_WATCHLIST })}
        </p>
      )}
      {isFull && <p className="text-caption text-muted">{t('settings.watchlistFull', { max: MAX_WATCHLIST })}</p>}
    </div>
  );
}

export function PrivacyScreenWatchlistSettings() {
  const { t } = usePrivacyScreenTranslator();
  const { watchlist, quote } = useAppStore((state) => state.settings.privacyScreen);
  return (
    <SettingsStack>
      <SettingsSection>
        <SettingAnchor id="privacyScreen.watchlist">
          <SettingRow
            label={t('settings.watchlistAssets')}
            description={t('settings.watchlistBody', { max: MAX_WATCHLIST })}
          >
            <WatchlistEditor symbols={effectiveWatchlist(watchlist)} />
          </SettingRow>
        </SettingAnchor>
        <SettingAnchor id="privacyScreen.quote">
          <SettingRow
            label={t('settings.quote')}
            description={t('settings.quoteBody')}
            info={t('settings.quoteInfo')}
            control={({ labelId, descriptionId }) => (
              <SelectField
                ariaLabelledBy={labelId}
                ariaDescribedBy={descriptionId}
                className="w-32"
                value={quote}
                options={MARKET_QUOTES.map((value) => ({ value, label: value }))}
                onChange={(chosen) => void updateSettings({ privacyScreen: { quote: chosen } })}
              />
            )}
          />
        </SettingAnchor>
      </SettingsSection>
      <Callout tone="neutral">
        {t('settings.privacyNote')} <InfoTip label={t('settings.dataSource')} content={t('settings.privacyNoteInfo')} />
      </Callout>
    </SettingsStack>
  );
}
