// What few people need: addresses that do not take the profile, and the time zone and language that sites see.
import { useState } from 'react';
import { SelectField } from '../../../../kit/controls/select-field';
import { TextInput } from '../../../../kit/controls/text-input';
import { ACCEPT_LANGUAGE_PRESETS } from '../../../../logic/model/site-languages';
import { timeZoneChoices, timeZoneLabel, timeZoneOffsetLabel } from '../../../../logic/model/time-zones';
import { useTranslator } from '../../../../texts/ui-translator';
import { type ControlProps, type DraftForm, FormField, TextArea } from './form-field';

/**
 * The select works with strings, so this value takes the place of null. It is turned back into
 * null before it reaches the draft.
 */
const SYSTEM_CHOICE = '__default__';
/**
 * Only a choice in the select, never written to the draft: the draft holds the language text
 * itself.
 */
const CUSTOM_CHOICE = '__custom__';
const LANGUAGES = ACCEPT_LANGUAGE_PRESETS.map(({ value, label }) => ({ value, label, hint: value }));

/** `stored` is listed in any case: the core may spell a zone otherwise than this browser. */
const zoneOptions = (stored: string | null) =>
  [...new Set([...timeZoneChoices(), ...(stored ? [stored] : [])])].map((value) => ({
    value,
    label: timeZoneLabel(value),
    hint: timeZoneOffsetLabel(value),
  }));

/**
 * Renames the attributes for `SelectField`, which takes them under other names; the text inputs
 * get `control` spread as it is.
 */
const forSelect = (control: ControlProps) => ({
  id: control.id,
  ariaDescribedBy: control['aria-describedby'],
  invalid: control['aria-invalid'],
});

/**
 * The draft belongs to the caller, and each edit goes out through `change` as a patch of one
 * field. Only the list of zones and the custom mode are kept here.
 */
export function AdvancedFields({ draft, change, field }: DraftForm) {
  const { t } = useTranslator();
  const { timezone, acceptLanguage } = draft;
  // Built once on mount, from the zone the draft had then. That zone stays in the list after
  // another is picked, so the user can go back to it; rebuilding it on each change would drop a
  // zone that this browser doesn't list.
  const [zones] = useState(() => zoneOptions(timezone));
  // Starts true for a stored language that is none of the presets. It has to be state and not
  // derived on each render: typing a text that happens to equal a preset would otherwise remove
  // the input in the middle of typing.
  const [isCustom, setIsCustom] = useState(
    acceptLanguage !== null && !LANGUAGES.some(({ value }) => value === acceptLanguage),
  );

  // Choosing the custom entry leaves the draft alone, so the input opens with the preset chosen
  // before, or empty after the system choice. Any other entry closes the input and replaces the
  // text typed there.
  function chooseLanguage(choice: string) {
    setIsCustom(choice === CUSTOM_CHOICE);
    if (choice !== CUSTOM_CHOICE) change({ acceptLanguage: choice === SYSTEM_CHOICE ? null : choice });
  }

  // For a 'wireguard' draft the exceptions show only while there are some, so the field disappears
  // once its text is cleared. `field('acceptLanguage')` is given to the custom input and not to
  // the select, because only that input takes free text.
  return (
    <div className="flex flex-col gap-4 pt-3">
      {/* Exceptions that came along from a proxy hold for a tunnel too, so they must not be hidden. */}
      {(draft.type !== 'wireguard' || draft.bypass !== '') && (
        <FormField
          optional
          label={t('network.editor.bypass')}
          help={t('network.editor.bypassBody')}
          {...field('bypass')}
        >
          {(control) => (
            <TextArea
              {...control}
              placeholder={t('network.editor.bypassPlaceholder')}
              value={draft.bypass}
              onChange={({ target }) => change({ bypass: target.value })}
            />
          )}
        </FormField>
      )}
      <div className="grid grid-cols-2 gap-3">
        <FormField label={t('network.editor.timezone')} help={t('network.editor.timezoneBody')} {...field('timezone')}>
          {(control) => (
            <SelectField<string>
              {...forSelect(control)}
              value={timezone ?? SYSTEM_CHOICE}
              onChange={(zone) => change({ timezone: zone === SYSTEM_CHOICE ? null : zone })}
              groups={[
                { options: [{ value: SYSTEM_CHOICE, label: t('network.editor.timezoneSystem') }] },
                { options: zones },
              ]}
            />
          )}
        </FormField>
        <FormField label={t('network.editor.language')} help={t('network.editor.languageBody')}>
          {(control) => (
            <SelectField<string>
              {...forSelect(control)}
              value={isCustom ? CUSTOM_CHOICE : (acceptLanguage ?? SYSTEM_CHOICE)}
              onChange={chooseLanguage}
              groups={[
                { options: [{ value: SYSTEM_CHOICE, label: t('network.editor.languageApp') }] },
                { options: LANGUAGES },
                { options: [{ value: CUSTOM_CHOICE, label: t('network.editor.languageCustom') }] },
              ]}
            />
          )}
        </FormField>
      </div>
      {isCustom && (
        <FormField label={t('network.editor.languageCustomLabel')} {...field('acceptLanguage')}>
          {(control) => (
            <TextInput
              {...control}
              maxLength={140}
              placeholder={t('network.editor.languageCustomPlaceholder')}
              value={acceptLanguage ?? ''}
              onChange={({ target }) => change({ acceptLanguage: target.value })}
            />
          )}
        </FormField>
      )}
    </div>
  );
}
