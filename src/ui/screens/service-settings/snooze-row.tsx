// Puts the notifications of a service off for a while.
import { BellOff } from 'lucide-react';
import { useId, useState } from 'react';
import type { ServiceInstance } from '../../../shared/services/service';
import { isSnoozed } from '../../../shared/services/snoozed';
import { Button } from '../../kit/controls/button';
import { TextInput } from '../../kit/controls/text-input';
import { SettingRow } from '../../kit/settings-widgets/setting-row';
import { updateService } from '../../logic/actions/services';
import {
  parseSnoozeUntil,
  SNOOZE_PRESETS,
  type SnoozeProblem,
  snoozePresetTime,
  toDateTimeLocal,
} from '../../logic/model/snooze';
import { toast } from '../../logic/toasts/toast-queue';
import { useNow } from '../../texts/clocks';
import { formatDate, formatTimeOrDate } from '../../texts/time-format';
import { getTranslator, useTranslator } from '../../texts/ui-translator';

/**
 * Has two shapes: a running snooze shows its end and a button to cancel it, otherwise there are
 * presets and a picker for a time. No flag remembers which one applies; it follows from
 * service.snoozeUntil and now at each render.
 */
export function SnoozeRow({ service }: { service: ServiceInstance }) {
  const { t, lang } = useTranslator();
  const now = useNow();
  // Held here and not in TimePicker, so that a successful snooze can close the picker. Muting only
  // hides the picker; the flag stays, and unmuting shows it again.
  const [isPicking, setIsPicking] = useState(false);

  // Presets and the picker both end here. The end must be a valid Date, since toISOString throws
  // on an invalid one. When the update reports no success, the picker stays open and no success
  // toast appears.
  async function snoozeUntil(end: Date) {
    if (!(await updateService(service.id, { snoozeUntil: end.toISOString() }))) return;
    setIsPicking(false);
    // Time has passed since the click, so translator and clock are read anew instead of using t,
    // lang and now from the render that created this function.
    const text = getTranslator();
    const time = formatTimeOrDate(end.getTime(), Date.now(), text.lang);
    toast.success(text.t('serviceSettings.snooze.snoozed', { name: service.name, time }));
  }

  // Null is what clears the snooze. The toast waits for a successful update.
  async function endSnooze() {
    if (!(await updateService(service.id, { snoozeUntil: null }))) return;
    toast.info(getTranslator().t('serviceSettings.snooze.unsnoozed', { name: service.name }));
  }

  // This early return has to stay below the hooks above, because React needs them called in the
  // same order on each render.
  if (isSnoozed(service, now)) {
    return (
      <SettingRow
        variant="stacked"
        disabled={service.muted}
        label={t('serviceSettings.snooze.title')}
        description={
          <span className="flex items-center gap-1.5 text-warning">
            <BellOff aria-hidden className="size-3.5 shrink-0" />
            {t('serviceSettings.snooze.active', { time: formatTimeOrDate(service.snoozeUntil, now, lang) })}
          </span>
        }
        control={() => (
          <Button size="sm" disabled={service.muted} onClick={() => void endSnooze()}>
            {t('serviceSettings.snooze.cancel')}
          </Button>
        )}
      />
    );
  }
  // Preset times are counted from the moment of the click, not from now, which belongs to the last
  // render.
  return (
    <SettingRow
      disabled={service.muted}
      label={t('serviceSettings.snooze.title')}
      description={t('serviceSettings.snooze.body')}
    >
      <div className="flex flex-wrap gap-2">
        {SNOOZE_PRESETS.map((preset) => (
          <Button
            key={preset}
            size="sm"
            disabled={service.muted}
            onClick={() => void snoozeUntil(snoozePresetTime(preset, new Date()))}
          >
            {t(`serviceSettings.snooze.presets.${preset}`)}
          </Button>
        ))}
        <Button
          size="sm"
          variant="ghost"
          disabled={service.muted}
          aria-expanded={isPicking}
          onClick={() => setIsPicking(!isPicking)}
        >
          {t('serviceSettings.snooze.custom')}
        </Button>
      </div>
      {isPicking && !service.muted && <TimePicker onPick={snoozeUntil} />}
    </SettingRow>
  );
}

const TWO_HOURS_MS = 7_200_000;

/**
 * Mounted anew each time it is opened, so an earlier text or error is not carried over.
 */
function TimePicker({ onPick }: { onPick: (end: Date) => Promise<void> }) {
  const { t, lang } = useTranslator();
  const id = useId();
  // The function form runs on the first render only, so later renders leave the typed text alone.
  // Opened at 14:05, the field starts at 16:05 the same day.
  const [text, setText] = useState(() => toDateTimeLocal(new Date(Date.now() + TWO_HOURS_MS)));
  const [problem, setProblem] = useState<SnoozeProblem | null>(null);

  // parseSnoozeUntil gives back either a Date or the name of a problem, and typeof tells them
  // apart. The time is read at the click, because the field may have been open for a while and its
  // min is only as fresh as the last render.
  function pick() {
    const end = parseSnoozeUntil(text, new Date());
    if (typeof end === 'string') setProblem(end);
    else void onPick(end);
  }

  return (
    <div className="mt-3">
      <p className="mb-1.5 text-caption text-muted">
        <label htmlFor={id}>{t('serviceSettings.snooze.until')}</label>{' '}
        {/* The field itself writes its date in the language of the system. */}
        <span className="text-foreground">{formatDate(text, lang, true)}</span>
      </p>
      <div className="flex gap-2">
        <TextInput
          id={id}
          autoFocus
          type="datetime-local"
          value={text}
          min={toDateTimeLocal(new Date())}
          aria-invalid={problem !== null}
          aria-describedby={`${id}-problem`}
          onChange={(event) => {
            setText(event.target.value);
            // The message was about the previous text; the new one is judged at the next click.
            setProblem(null);
          }}
          className="w-56"
        />
        <Button variant="primary" onClick={pick}>
          {t('serviceSettings.snooze.apply')}
        </Button>
      </div>
      {problem && (
        <p id={`${id}-problem`} role="alert" className="mt-1.5 text-caption text-danger">
          {t(`serviceSettings.snooze.errors.${problem}`)}
        </p>
      )}
    </div>
  );
}
