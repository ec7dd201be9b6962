// Whether misspelled words are marked, and in which languages.
import { Check } from 'lucide-react';
import { useEffect, useId, useState } from 'react';
import { cn } from '../../../kit/controls/class-names';
import { SwitchSetting } from '../../../kit/settings-widgets/setting-row';
import { updateSettings } from '../../../logic/actions/settings';
import { settleAction } from '../../../logic/actions/settle-action';
import { getBridge } from '../../../state/bridge/bridge';
import { useAppStore } from '../../../state/store/app-store';
import { useTranslator } from '../../../texts/ui-translator';

/**
 * Limits how many languages may be chosen. It is applied to the languages available on this
 * computer when buttons are disabled, and to the stored list when one is added.
 */
const MAX_LANGUAGES = 5;
/** Each under its own name, whatever language the page speaks. */
const LANGUAGES = [
  ['id', 'Bahasa Indonesia'],
  ['en-US', 'English (US)'],
  ['en-GB', 'English (UK)'],
  ['nl', 'Nederlands'],
  ['de', 'Deutsch'],
  ['fr', 'Français'],
  ['es', 'Español'],
  ['pt-BR', 'Português (Brasil)'],
  ['it', 'Italiano'],
  ['tr', 'Türkçe'],
  ['vi', 'Tiếng Việt'],
  ['ru', 'Русский'],
  ['ko', '한국어'],
  ['hi', 'हिन्दी'],
] as const;

/**
 * The language list is mounted only while spell checking is on, so turning the switch on mounts it
 * afresh and asks again which dictionaries exist.
 */
export function SpellCheckSetting() {
  const { t } = useTranslator();
  const { enabled, languages } = useAppStore((state) => state.settings.spellcheck);
  return (
    <SwitchSetting
      anchor="general.spellcheck"
      label={t('settings.general.spellcheck')}
      description={t('settings.general.spellcheckBody')}
      checked={enabled}
      onChange={(isOn) => void updateSettings({ spellcheck: { enabled: isOn } })}
    >
      {enabled && <SpellCheckLanguages chosen={languages} />}
    </SwitchSetting>
  );
}

/**
 * Offers the languages that are both in LANGUAGES and available here. Null means no answer yet and
 * renders nothing, while an empty list is an answer and shows the no-dictionary text.
 */
function SpellCheckLanguages({ chosen }: { chosen: readonly string[] }) {
  const { t } = useTranslator();
  const titleId = useId();
  const offered = useOfferedLanguages();
  if (offered === null) return null;
  if (offered.length === 0) {
    return <p className="text-caption text-muted">{t('settings.general.spellcheckNoDictionary')}</p>;
  }
  // Another computer may have dictionaries that are missing here.
  const shown = chosen.filter((code) => offered.includes(code));
  // Counts only what is available here. With five stored languages of which one is missing, shown
  // has four, so the user can still add one instead of being blocked by an entry that has no
  // button.
  const isFull = shown.length >= MAX_LANGUAGES;
  // Returns the complete new list, not a change to it. Removing a language keeps the stored ones
  // that are unavailable here.
  const toggle = (code: string) => {
    if (chosen.includes(code)) return chosen.filter((known) => known !== code);
    // Unavailable languages are kept as long as there is room. With three stored, the new one
    // makes four; with five stored and one unavailable, shown supplies four and the new one makes
    // five, dropping the unavailable one. The limit therefore holds either way.
    return [...(chosen.length < MAX_LANGUAGES ? chosen : shown), code];
  };
  return (
    <>
      <p id={titleId} className="mb-2 text-caption text-muted">
        <span className="font-medium">{t('settings.general.spellcheckLanguages')}</span> ·{' '}
        {t('settings.general.spellcheckLanguagesBody')}
      </p>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset would need a legend in place of the line above */}
      <div role="group" aria-labelledby={titleId} className="flex flex-wrap gap-1.5">
        {LANGUAGES.filter(([code]) => offered.includes(code)).map(([code, name]) => {
          // Looks in the stored list; a chosen button stays enabled when the limit is reached,
          // since otherwise nothing could be removed to make room.
          const isChosen = chosen.includes(code);
          return (
            <button
              key={code}
              type="button"
              lang={code}
              aria-pressed={isChosen}
              disabled={isFull && !isChosen}
              title={isFull && !isChosen ? t('settings.general.spellcheckMax') : undefined}
              onClick={() => void updateSettings({ spellcheck: { languages: toggle(code) } })}
              className={cn(
                'no-drag inline-flex h-7 items-center gap-1 rounded-full border px-3 font-medium text-caption transition-colors duration-150 disabled:opacity-45',
                isChosen
                  ? 'border-accent-line bg-accent-soft text-accent-text'
                  : 'border-line-strong text-muted enabled:hover:bg-hover enabled:hover:text-foreground',
              )}
            >
              {isChosen && <Check aria-hidden strokeWidth={2.6} className="-ml-1 size-3.5" />}
              {name}
            </button>
          );
        })}
      </div>
    </>
  );
}

/** Null until the core has answered. It is asked anew each time: after the first start dictionaries still arrive. */
function useOfferedLanguages(): readonly string[] | null {
  // Stays null if the request fails, so no list appears. A successful answer without
  // spellLanguages becomes an empty list and leads to the no-dictionary text.
  const [offered, setOffered] = useState<readonly string[] | null>(null);
  useEffect(() => {
    void settleAction(() => getBridge().invoke('app:info')).then(
      (info) => info.ok && setOffered(info.value.spellLanguages ?? []),
    );
  }, []);
  return offered;
}
