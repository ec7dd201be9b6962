// How many messages the assistant may send in a minute and in an hour.
import { useEffect, useEffectEvent, useState } from 'react';
import { afterPress } from '../../../kit/controls/after-press';
import { TextInput } from '../../../kit/controls/text-input';
import { SettingAnchor, SettingRow } from '../../../kit/settings-widgets/setting-row';
import { SettingsSection } from '../../../kit/settings-widgets/settings-section';
import { SettingsSlider } from '../../../kit/settings-widgets/settings-slider';
import { updateSettings } from '../../../logic/actions/settings';
import { useAppStore } from '../../../state/store/app-store';
import { useTranslator } from '../../../texts/ui-translator';

/**
 * Lets the user set two limits, one with a slider and one with a number field. Both work the same
 * way: `useDraft` holds what is being changed, the stored setting shows through when there is no
 * draft, and a commit clears the draft and saves only a value that differs. The slider commits on
 * release, the field on Enter, on blur and when it leaves the screen. `AiLimitsSection` reads both
 * stored values and passes the hourly one down.
 */
const MAX_PER_MINUTE = 60;
const MAX_PER_HOUR = 1_000;

/**
 * Expects digits only, since any other text would come out as NaN. "0" becomes 1, "5000" becomes
 * 1000 and "050" becomes 50. Empty text gives null, which means that there is nothing to save.
 */
const parseHourLimit = (digits: string) => (digits ? Math.min(MAX_PER_HOUR, Math.max(1, Number(digits))) : null);

/** What the user is dragging or typing. A new stored value, from wherever it comes, ends it. */
function useDraft<Draft>(stored: number) {
  // Null means no draft. An empty string is a draft, so the hour field can be cleared while typing
  // without the stored number jumping back in.
  const [draft, setDraft] = useState<Draft | null>(null);
  useEffect(() => setDraft(null), [stored]);
  return [draft, setDraft] as const;
}

export function AiLimitsSection() {
  const { t } = useTranslator();
  const { sendPerMinute, sendPerHour } = useAppStore(({ settings }) => settings.ai);
  const [dragged, setDragged] = useDraft<number>(sendPerMinute);
  // The hour row is compared with this value and not with the stored one, so its warning already
  // appears during the drag: with 20 per hour, dragging to 30 shows it before anything is saved.
  const perMinute = dragged ?? sendPerMinute;
  const perMinuteText = t('settings.ai.perMinuteValue', { value: perMinute });

  function release(value: number) {
    // Has to be cleared here too: letting go at the stored value changes nothing in the store, so
    // the effect in `useDraft` would not run and the draft would stay.
    setDragged(null);
    if (value !== sendPerMinute) void updateSettings({ ai: { sendPerMinute: value } });
  }

  return (
    <SettingAnchor id="ai.limits">
      <SettingsSection title={t('settings.ai.limits')} description={t('settings.ai.limitsBody')}>
        <SettingRow
          label={t('settings.ai.perMinute')}
          control={() => <span className="font-medium text-body-sm tabular-nums">{perMinuteText}</span>}
        >
          <SettingsSlider
            label={t('settings.ai.perMinute')}
            valueText={perMinuteText}
            value={perMinute}
            min={1}
            max={MAX_PER_MINUTE}
            onChange={setDragged}
            onCommit={release}
          />
        </SettingRow>
        <PerHourRow stored={sendPerHour} isTooLow={sendPerHour < perMinute} />
      </SettingsSection>
    </SettingAnchor>
  );
}

function PerHourRow({ stored, isTooLow }: { stored: number; isTooLow: boolean }) {
  const { t } = useTranslator();
  const [typed, setTyped] = useDraft<string>(stored);

  // May run several times for one entry, for example on Enter and then on blur. The first run
  // clears `typed`, and after that the empty text parses to null and nothing is saved again.
  function commit() {
    const sendPerHour = parseHourLimit(typed ?? '');
    setTyped(null);
    if (sendPerHour !== null && sendPerHour !== stored) void updateSettings({ ai: { sendPerHour } });
  }
  // Gives the cleanup below the `commit` of the latest render. With the one from the first render,
  // `typed` would still be null and the number would be lost.
  const commitOnLeaving = useEffectEvent(commit);
  // Saves a typed number when the row is taken off the screen before a blur has committed it.
  useEffect(() => () => commitOnLeaving(), []);

  return (
    <SettingRow
      label={t('settings.ai.perHour')}
      description={isTooLow && <span className="text-warning">{t('settings.ai.perHourLow')}</span>}
      control={({ labelId, descriptionId }) => (
        <>
          <TextInput
            inputMode="numeric"
            aria-labelledby={labelId}
            aria-describedby={descriptionId}
            className="w-20 text-right tabular-nums"
            value={typed ?? stored}
            onChange={({ target }) => setTyped(target.value.replace(/\D/g, '').slice(0, 4))}
            onBlur={() => afterPress(commit)}
            onKeyDown={({ key }) => key === 'Enter' && commit()}
          />
          <span className="text-body-sm text-muted">{t('settings.ai.perHourUnit')}</span>
        </>
      )}
    />
  );
}
