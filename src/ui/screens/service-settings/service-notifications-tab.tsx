// Whether and how the service tells of new messages.
import type { ServiceInstance } from '../../../shared/services/service';
import { checkRegex, MAX_REGEX_CHARS } from '../../../shared/services/unread-pattern';
import { Callout } from '../../kit/controls/callout';
import { SegmentedControl } from '../../kit/controls/segmented-control';
import { SettingRow, SwitchSetting } from '../../kit/settings-widgets/setting-row';
import { SettingsSection } from '../../kit/settings-widgets/settings-section';
import { updateService } from '../../logic/actions/services';
import { useAppStore } from '../../state/store/app-store';
import { useTranslator } from '../../texts/ui-translator';
import { isCustomEntry } from '../add-service/entry-texts';
import { ServiceTextField, type TextVerdict } from './service-text-field';
import { SnoozeRow } from './snooze-row';

export function ServiceNotificationsTab({ service }: { service: ServiceInstance }) {
  const { t } = useTranslator();
  const workspace = useAppStore(({ workspaces }) => workspaces.find(({ id }) => id === service.workspaceId));
  return (
    <div className="flex flex-col gap-7">
      {workspace?.muted && (
        <Callout tone="warning">{t('serviceSettings.workspaceMuted', { name: workspace.name })}</Callout>
      )}
      <SettingsSection>
        <SwitchSetting
          label={t('serviceSettings.notifications')}
          description={t('serviceSettings.notificationsBody')}
          checked={!service.muted}
          onChange={(isOn) => void updateService(service.id, { muted: !isOn })}
        />
        <SnoozeRow service={service} />
        <PreviewSetting service={service} />
      </SettingsSection>
      <SettingsSection>
        <SwitchSetting
          label={t('serviceSettings.badge')}
          description={t('serviceSettings.badgeBody')}
          checked={service.showBadge}
          onChange={(showBadge) => void updateService(service.id, { showBadge })}
        />
        <BadgeStyleSetting service={service} />
        {isCustomEntry({ id: service.type }) && <UnreadPatternField service={service} />}
      </SettingsSection>
    </div>
  );
}

function PreviewSetting({ service }: { service: ServiceInstance }) {
  const { t } = useTranslator();
  const isShownByDefault = useAppStore(({ settings }) => settings.notifications.showPreview);
  const general = t(isShownByDefault ? 'serviceSettings.previewNowShown' : 'serviceSettings.previewNowHidden');
  const isDefault = service.notificationPreview === 'default';
  return (
    <SettingRow
      variant="stacked"
      disabled={service.muted}
      label={t('serviceSettings.preview')}
      description={`${t('serviceSettings.previewBody')}${isDefault ? ` ${general}` : ''}`}
      control={() => (
        <SegmentedControl
          label={t('serviceSettings.preview')}
          value={service.notificationPreview}
          onChange={(notificationPreview) => void updateService(service.id, { notificationPreview })}
          options={(['default', 'show', 'hide'] as const).map((value) => ({
            value,
            label: t(`serviceSettings.previewChoice.${value}`),
          }))}
        />
      )}
    />
  );
}

const BADGE_SAMPLES = {
  count: (
    <span className="flex size-3.5 items-center justify-center rounded-full bg-badge font-semibold text-[9px] text-white">
      3
    </span>
  ),
  dot: <span className="block size-2 rounded-full bg-badge" />,
} as const;

function BadgeStyleSetting({ service }: { service: ServiceInstance }) {
  const { t } = useTranslator();
  return (
    <SettingRow
      variant="stacked"
      disabled={!service.showBadge}
      label={t('serviceSettings.badgeStyle')}
      description={t('serviceSettings.badgeStyleBody')}
      control={() => (
        <SegmentedControl
          label={t('serviceSettings.badgeStyle')}
          value={service.badgeStyle}
          onChange={(badgeStyle) => void updateService(service.id, { badgeStyle })}
          options={(['count', 'dot'] as const).map((value) => ({
            value,
            label: t(`serviceSettings.badgeStyles.${value}`),
            icon: <span aria-hidden>{BADGE_SAMPLES[value]}</span>,
          }))}
        />
      )}
    />
  );
}

/** Only for pages that the catalog knows nothing of. */
function UnreadPatternField({ service }: { service: ServiceInstance }) {
  const { t } = useTranslator();
  function check(typed: string): TextVerdict {
    const pattern = typed.trim();
    const problem = pattern === '' ? null : checkRegex(pattern);
    if (problem === null) return { ok: true, value: pattern };
    const key = problem.code === 'syntax' ? 'unreadPatternInvalid' : 'unreadPatternUnsafe';
    return { ok: false, problem: t(`serviceSettings.${key}`) };
  }
  return (
    <ServiceTextField
      label={t('serviceSettings.unreadPattern')}
      description={t('serviceSettings.unreadPatternBody')}
      value={service.customUnreadRegex ?? ''}
      maxLength={MAX_REGEX_CHARS}
      className="w-48 font-mono text-caption"
      check={check}
      onSave={(pattern) => void updateService(service.id, { customUnreadRegex: pattern || null })}
    />
  );
}
