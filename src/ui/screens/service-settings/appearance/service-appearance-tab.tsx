// How the service's page looks, and what it learns about its user.
import { useState } from 'react';
import type { ServiceAppearance, ServiceInstance } from '../../../../shared/services/service';
import { Callout } from '../../../kit/controls/callout';
import { LabelledCheckbox } from '../../../kit/controls/checkbox';
import { SwitchSetting } from '../../../kit/settings-widgets/setting-row';
import { SettingsSection } from '../../../kit/settings-widgets/settings-section';
import { updateService } from '../../../logic/actions/services';
import { toast } from '../../../logic/toasts/toast-queue';
import { useTranslator } from '../../../texts/ui-translator';
import { CodeEditorField } from './code-editor-field';
import { SiteLanguageRow, UserAgentRow } from './identity-rows';
import { ServiceZoomRow } from './service-zoom-row';

/**
 * Shows the record and sends changes back one field at a time. The code editors get ids made of
 * the service id, a space and a short name; useHasUnsavedCode searches by that beginning, so the
 * form must stay as it is.
 */
export function ServiceAppearanceTab({ service }: { service: ServiceInstance }) {
  const { t } = useTranslator();
  const { forceDark, customCss, customJs, userAgent, acceptLanguage } = service.appearance;
  // Starts ticked when a script is stored, so that its editor is in view. The record is read for
  // this only on the first render. Unticking just hides the editor: the stored script is not
  // touched, and unsaved text is kept under the editor's id.
  const [isRiskAccepted, setIsRiskAccepted] = useState(customJs !== '');
  // Hands back the promise, because saveCode has to know how the save ended. The switch and the
  // identity rows drop it.
  const save = (appearance: Partial<ServiceAppearance>) => updateService(service.id, { appearance });

  // Reports success only when the save answers with something truthy. It also finishes normally
  // after a refusal, which lets the editor leave its saving state with the typed code still in
  // place, ready for another try. The first argument is the translated name of the setting, for
  // the message.
  async function saveCode(what: string, code: Partial<ServiceAppearance>) {
    if (await save(code)) toast.success(t('serviceSettings.appearance.codeSaved', { what }));
  }

  return (
    <div className="flex flex-col gap-7">
      <SettingsSection title={t('serviceSettings.appearance.page')}>
        <ServiceZoomRow service={service} />
        <SwitchSetting
          label={t('serviceSettings.appearance.forceDark')}
          description={t('serviceSettings.appearance.forceDarkBody')}
          checked={forceDark}
          onChange={(isOn) => void save({ forceDark: isOn })}
        />
      </SettingsSection>
      <SettingsSection title={t('serviceSettings.appearance.code')}>
        <CodeEditorField
          id={`${service.id} css`}
          label={t('serviceSettings.appearance.css')}
          description={t('serviceSettings.appearance.cssBody')}
          placeholder={t('serviceSettings.appearance.cssPlaceholder')}
          value={customCss}
          onSave={(code) => saveCode(t('serviceSettings.appearance.css'), { customCss: code })}
        />
        <div className="p-4">
          <Callout tone="danger" title={t('serviceSettings.appearance.js')}>
            <p className="mb-2.5">{t('serviceSettings.jsWarning')}</p>
            <LabelledCheckbox
              label={t('serviceSettings.appearance.jsAck')}
              checked={isRiskAccepted}
              onChange={setIsRiskAccepted}
            />
          </Callout>
        </div>
        {isRiskAccepted && (
          <CodeEditorField
            id={`${service.id} js`}
            label={t('serviceSettings.appearance.js')}
            description={t('serviceSettings.appearance.jsBody')}
            placeholder={t('serviceSettings.appearance.jsPlaceholder')}
            value={customJs}
            onSave={(code) => saveCode(t('serviceSettings.appearance.js'), { customJs: code })}
          />
        )}
      </SettingsSection>
      <SettingsSection title={t('serviceSettings.appearance.identity')} description={t('serviceSettings.reloadNote')}>
        <UserAgentRow value={userAgent} onSave={(text) => void save({ userAgent: text })} />
        <SiteLanguageRow value={acceptLanguage} onSave={(text) => void save({ acceptLanguage: text })} />
      </SettingsSection>
    </div>
  );
}
