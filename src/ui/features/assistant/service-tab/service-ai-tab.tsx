// What the assistant and the web dashboard may do in one service.
import { BookOpen, type LucideIcon, Send } from 'lucide-react';
import type { ReactNode } from 'react';
import { sendGuardFamily } from '../../../../shared/assistant/automation-policy';
import type { ServiceInstance } from '../../../../shared/services/service';
import { resolveWebPermissions } from '../../../../shared/services/service-options';
import { Button } from '../../../kit/controls/button';
import { Callout } from '../../../kit/controls/callout';
import { SettingsStack } from '../../../kit/settings-pages/settings-page-header';
import { SettingRow, SwitchSetting } from '../../../kit/settings-widgets/setting-row';
import { SettingsSection } from '../../../kit/settings-widgets/settings-section';
import { updateService } from '../../../logic/actions/services';
import { serviceCanRead, serviceCanSend } from '../../../logic/formatters/capabilities';
import { openSettingsAt } from '../../../logic/settings-focus/settings-focus';
import { useSendGuardStatus } from '../../../state/live-resources/send-guard-status';
import { useAppStore } from '../../../state/store/app-store';
import { useCatalogEntry } from '../../../state/store/use-catalog-entry';
import { useAccountTranslator, useTranslator } from '../../../texts/ui-translator';
import { SendGuardServicePanel } from '../send-guard/service-panel';

type Props = { service: ServiceInstance };

export const ServiceAiTab = ({ service }: Props) => (
  <SettingsStack>
    <AssistantCard service={service} />
    <WebDashboardCard service={service} />
    <SendGuardServicePanel service={service} />
  </SettingsStack>
);

function AssistantCard({ service }: Props) {
  const { t } = useTranslator();
  const { id, ai } = service;
  const isPaused = useAppStore(({ settings }) => !settings.ai.enabled);
  const entry = useCatalogEntry(service.type);
  const readsChats = serviceCanRead(entry);
  const isReadable = readsChats || entry?.capabilities.includes('unread.list') === true;
  const canSend = serviceCanSend(entry);
  const sendLimits = useSendLimitsText(service);
  const readBody = readsChats ? 'aiReadBodyFull' : isReadable ? 'aiReadBodyBasic' : 'aiReadUnsupported';
  return (
    <SettingsSection title={t('serviceSettings.aiTitle')} description={t('serviceSettings.aiIntro')}>
      {isPaused && <MasterOff>{t('serviceSettings.aiMasterOff')}</MasterOff>}
      <SwitchSetting
        label={<Label Icon={BookOpen}>{t('serviceSettings.aiRead')}</Label>}
        description={t(`serviceSettings.${readBody}`)}
        checked={ai.read}
        disabled={!isReadable && !ai.read}
        onChange={(read) => void updateService(id, { ai: { ...ai, read } })}
      />
      <SendRow
        label={t('serviceSettings.aiSend')}
        description={canSend ? sendLimits : t('serviceSettings.aiSendUnsupported')}
        canSend={canSend}
        checked={ai.send}
        onChange={(send) => void updateService(id, { ai: { ...ai, send } })}
      />
    </SettingsSection>
  );
}

function useSendLimitsText({ id, type }: ServiceInstance): string {
  const { t } = useTranslator();
  const { sendPerMinute, sendPerHour } = useAppStore(({ settings }) => settings.ai);
  const guard = useSendGuardStatus();
  if (sendGuardFamily(type) !== 'whatsapp' || guard?.available === false) {
    return t('serviceSettings.aiSendBody', { perMinute: sendPerMinute, perHour: sendPerHour });
  }
  const limits = guard?.instances.find(({ instanceId }) => instanceId === id)?.limits.ai;
  if (!limits) return t('serviceSettings.aiSendBodyWhatsApp');
  const { minute, hour, day } = limits;
  return t('serviceSettings.aiSendBodyGuarded', { perMinute: minute ?? '∞', perHour: hour ?? '∞', perDay: day ?? '∞' });
}

function WebDashboardCard({ service }: Props) {
  const { t } = useAccountTranslator();
  const host = useAppStore(({ appInfo }) => appInfo.portalHost ?? '');
  const isOff = useAppStore(({ settings }) => !settings.webControl?.enabled);
  const canSend = serviceCanSend(useCatalogEntry(service.type));
  const web = resolveWebPermissions(service);
  return (
    <SettingsSection title={t('service.title')} description={t('service.description', { host })}>
      {isOff && (
        <MasterOff>
          {t('service.masterOff')}
          <Button size="xs" onClick={() => openSettingsAt('account', 'account.webControl')}>
            {t('service.masterOffAction')}
          </Button>
        </MasterOff>
      )}
      <SwitchSetting
        label={<Label Icon={BookOpen}>{t('service.read')}</Label>}
        description={t('service.readHint')}
        checked={web.read}
        onChange={(read) => void updateService(service.id, { web: { ...web, read } })}
      />
      <SendRow
        label={t('service.send')}
        description={t('service.sendHint')}
        canSend={canSend}
        checked={web.send}
        onChange={(send) => void updateService(service.id, { web: { ...web, send } })}
      />
    </SettingsSection>
  );
}

type SendRowProps = {
  label: string;
  description: string;
  canSend: boolean;
  checked: boolean;
  onChange: (isOn: boolean) => void;
};

/** A permission that is on keeps its switch, so that it can always be taken back. */
function SendRow({ label, description, canSend, checked, onChange }: SendRowProps) {
  const { t } = useTranslator();
  const texts = { label: <Label Icon={Send}>{label}</Label>, description };
  if (canSend || checked) return <SwitchSetting {...texts} checked={checked} onChange={onChange} />;
  return (
    <SettingRow
      {...texts}
      control={() => <span className="text-caption text-subtle">{t('serviceSettings.notSupported')}</span>}
    />
  );
}

const Label = ({ Icon, children }: { Icon: LucideIcon; children: string }) => (
  <span className="flex items-center gap-1.5">
    <Icon aria-hidden className="size-3.5 text-subtle" />
    {children}
  </span>
);

const MasterOff = ({ children }: { children: ReactNode }) => (
  <Callout tone="warning" className="items-center rounded-b-none border-x-0 border-t-0 px-4 py-2">
    <div className="flex flex-wrap items-center justify-between gap-x-3 gap-y-1.5">{children}</div>
  </Callout>
);
