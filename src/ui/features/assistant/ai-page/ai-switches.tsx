// The switches that hold for the assistant in all services.
import { ShieldCheck } from 'lucide-react';
import { Callout } from '../../../kit/controls/callout';
import { InfoTip } from '../../../kit/controls/info-tip';
import { HubOrb } from '../../../kit/icons/hub-orb';
import { SettingAnchor, SwitchSetting } from '../../../kit/settings-widgets/setting-row';
import { SettingsSection } from '../../../kit/settings-widgets/settings-section';
import { updateSettings } from '../../../logic/actions/settings';
import { useAppStore } from '../../../state/store/app-store';
import { useTranslator } from '../../../texts/ui-translator';

/**
 * Builds the assistant's on/off settings from one shared switch. `AiSwitch` reads its setting from
 * the store and sends back a change that holds only that one field, so it keeps no state of its
 * own. The sections around it add a heading, an icon or a note, and the consent screen uses the
 * same switch without an anchor. This table maps each setting to the stem of its text keys, which
 * differs from the setting's name only for `enabled`.
 */
const TEXTS = { enabled: 'master', forwardIncoming: 'forwardIncoming', notifyOnCommand: 'notifyOnCommand' } as const;

export function AiSwitch({ setting, anchor }: { setting: keyof typeof TEXTS; anchor?: string }) {
  const { t } = useTranslator();
  const isOn = useAppStore(({ settings }) => settings.ai[setting]);
  // The stem leads to three texts: `enabled` gives `settings.ai.master`, `settings.ai.masterBody`
  // and `settings.ai.masterInfo`. A new setting needs all three. `as const` keeps the key a
  // literal type instead of a plain string.
  const key = `settings.ai.${TEXTS[setting]}` as const;
  return (
    <SwitchSetting
      anchor={anchor}
      label={t(key)}
      description={t(`${key}Body`)}
      info={t(`${key}Info`)}
      checked={isOn}
      onChange={(next) => void updateSettings({ ai: { [setting]: next } })}
    />
  );
}

export function AiMasterSwitchCard() {
  const connection = useAppStore(({ hub }) => hub.connection);
  return (
    <SettingsSection>
      <div className="grid grid-cols-[auto_1fr] items-center pl-4">
        <HubOrb connection={connection} size={40} />
        <AiSwitch setting="enabled" />
      </div>
    </SettingsSection>
  );
}

/**
 * Holds two places the search can lead to: the switch carries `ai.forward` itself, and the privacy
 * note has its own anchor around it.
 */
export function AiDataSection() {
  const { t } = useTranslator();
  // Used twice, as the visible title and as the label of the info button beside it.
  const title = t('settings.ai.privacyTitle');
  return (
    <SettingsSection title={t('settings.ai.dataTitle')} description={t('settings.ai.dataBody')}>
      <AiSwitch setting="forwardIncoming" anchor="ai.forward" />
      <SettingAnchor id="ai.privacy">
        <Callout
          tone="neutral"
          icon={<ShieldCheck aria-hidden />}
          className="rounded-t-none border-0 px-4"
          title={
            <span className="flex items-center gap-1">
              {title}
              <InfoTip label={title} content={t('settings.ai.privacyInfo')} />
            </span>
          }
        >
          {t('settings.ai.privacyBody')}
        </Callout>
      </SettingAnchor>
    </SettingsSection>
  );
}

export function AiNotifySection() {
  const { t } = useTranslator();
  return (
    <SettingsSection title={t('settings.tabs.notifications')}>
      <AiSwitch setting="notifyOnCommand" anchor="ai.notify" />
    </SettingsSection>
  );
}
