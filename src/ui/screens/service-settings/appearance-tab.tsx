// How the service's page looks, and what it learns about its user.
import { useState } from 'react';
import { parseAcceptLanguage } from '../../../shared/services/accept-language';
import type { ServiceAppearance, ServiceInstance } from '../../../shared/services/service';
import { SelectField } from '../../kit/controls/select-field';
import { SettingRow, SwitchSetting } from '../../kit/settings-widgets/setting-row';
import { SettingsSection } from '../../kit/settings-widgets/settings-section';
import { updateService } from '../../logic/actions/services';
import { useTranslator } from '../../texts/ui-translator';
import { CodeSetting } from './code-setting';
import { TextSetting, type TextVerdict } from './text-setting';

/**
 * Each control passes only the field it changes, so that one setting does not carry an older copy
 * of the others along. The result is dropped: the controls show what the service prop holds, and
 * nothing here keeps a second copy of it.
 */
const save = (service: ServiceInstance, appearance: Partial<ServiceAppearance>) =>
  void updateService(service.id, { appearance });

export function AppearanceTab({ service }: { service: ServiceInstance }) {
  const { t } = useTranslator();
  const { forceDark, customCss, customJs } = service.appearance;
  return (
    <div className="flex flex-col gap-7">
      <SettingsSection>
        <SwitchSetting
          label={t('serviceSettings.appearance.forceDark')}
          description={t('serviceSettings.appearance.forceDarkBody')}
          checked={forceDark}
          onChange={(isOn) => save(service, { forceDark: isOn })}
        />
        <CodeSetting
          label={t('serviceSettings.appearance.style')}
          description={t('serviceSettings.appearance.styleBody')}
          value={customCss}
          onSave={(code) => save(service, { customCss: code })}
        />
      </SettingsSection>
      <SettingsSection
        title={t('serviceSettings.appearance.identity')}
        description={t('serviceSettings.pageVisibility.reloadNote')}
      >
        <BrowserSetting service={service} />
        <LanguagesSetting service={service} />
      </SettingsSection>
      <SettingsSection>
        <CodeSetting
          label={t('serviceSettings.appearance.script')}
          description={t('serviceSettings.appearance.scriptWarning')}
          value={customJs}
          onSave={(code) => save(service, { customJs: code })}
        />
      </SettingsSection>
    </div>
  );
}

/**
 * These are the entries of the list, in the order shown. Two of them are not stored by choosing
 * them: 'default' is saved as null, and 'own' saves nothing until a text has been typed. A new
 * name here also needs a label under serviceSettings.appearance.browsers.
 */
const BROWSERS = ['default', 'chrome', 'firefox', 'own'] as const;
type Browser = (typeof BROWSERS)[number];

/**
 * Turns the stored text back into an entry of the list. Null gives 'default', 'firefox' gives
 * 'firefox', and a text that is no entry, such as 'Mozilla/5.0 (X11)', gives 'own'. A typed text
 * that happens to equal an entry is therefore shown as that entry.
 */
const browserOf = (userAgent: string | null): Browser =>
  userAgent === null ? 'default' : (BROWSERS.find((browser) => browser === userAgent) ?? 'own');

function BrowserSetting({ service }: { service: ServiceInstance }) {
  const { t } = useTranslator();
  const { userAgent } = service.appearance;
  /** The choice alone changes nothing yet: the text is still to come. */
  const [isOwnWanted, setOwnWanted] = useState(false);
  // The wish wins over the record. With 'chrome' stored, choosing 'own' shows the empty text field
  // while 'chrome' stays stored, and the list does not jump back in the meantime.
  const browser = isOwnWanted ? 'own' : browserOf(userAgent);

  function choose(next: Browser) {
    // Any other choice withdraws the wish, which would otherwise keep the list on 'own' after the
    // save.
    setOwnWanted(next === 'own');
    if (next !== 'own') save(service, { userAgent: next === 'default' ? null : next });
  }
  function check(typed: string): TextVerdict {
    // The trimmed text is what gets judged and handed on, so blanks around it never cause a
    // refusal.
    const text = typed.trim();
    // Space to tilde is printable ASCII: 'Café' and a tab in the middle are refused. The star lets
    // the empty text pass, because that is how the user returns to the default.
    const isSendable = /^[\x20-\x7e]*$/.test(text);
    return isSendable
      ? { ok: true, value: text }
      : { ok: false, problem: t('serviceSettings.appearance.browserInvalid') };
  }
  return (
    <>
      <SettingRow
        label={t('serviceSettings.appearance.browser')}
        description={t('serviceSettings.appearance.browserBody')}
        control={({ labelId, descriptionId }) => (
          <SelectField
            ariaLabelledBy={labelId}
            ariaDescribedBy={descriptionId}
            value={browser}
            onChange={choose}
            options={BROWSERS.map((value) => ({ value, label: t(`serviceSettings.appearance.browsers.${value}`) }))}
            className="w-48"
          />
        )}
      />
      {browser === 'own' && (
        <TextSetting
          label={t('serviceSettings.appearance.browserText')}
          value={browserOf(userAgent) === 'own' ? (userAgent ?? '') : ''}
          maxLength={512}
          className="w-80 font-mono text-caption"
          check={check}
          onSave={(text) => {
            // From here the record decides again what the list shows. If the wish stayed, an
            // emptied field would leave the list on 'own' although null was saved.
            setOwnWanted(false);
            save(service, { userAgent: text || null });
          }}
        />
      )}
    </>
  );
}

/**
 * Works like the typed browser text, but without a list: an empty field stands for null in both
 * directions.
 */
function LanguagesSetting({ service }: { service: ServiceInstance }) {
  const { t } = useTranslator();
  function check(typed: string): TextVerdict {
    const languages = typed.trim();
    // The empty text is let through before the parser is asked, since it means that no languages
    // are set. For other texts a null from the parser counts as a refusal.
    return languages === '' || parseAcceptLanguage(languages) !== null
      ? { ok: true, value: languages }
      : { ok: false, problem: t('serviceSettings.appearance.languagesInvalid') };
  }
  return (
    <TextSetting
      label={t('serviceSettings.appearance.languages')}
      description={t('serviceSettings.appearance.languagesBody')}
      value={service.appearance.acceptLanguage ?? ''}
      maxLength={128}
      className="w-48"
      check={check}
      onSave={(languages) => save(service, { acceptLanguage: languages || null })}
    />
  );
}
