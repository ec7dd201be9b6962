// Staying signed in, and what the service's page may know of being looked at.
import { CircleMinus, ShieldCheck } from 'lucide-react';
import type { ServiceInstance } from '../../../shared/services/service';
import { resolveKeepSignedIn, resolvePageVisibilityMode } from '../../../shared/services/service-options';
import type { SessionKeepInfo } from '../../../shared/services/session-info';
import { Callout } from '../../kit/controls/callout';
import { RadioCards } from '../../kit/controls/radio-cards';
import { StatusBadge } from '../../kit/icons/status-badge';
import { SettingAnchor, SwitchSetting } from '../../kit/settings-widgets/setting-row';
import { SettingsSection, SettingsSubsectionHead } from '../../kit/settings-widgets/settings-section';
import { updateService } from '../../logic/actions/services';
import { useCatalogEntry } from '../../state/store/use-catalog-entry';
import { useTranslator } from '../../texts/ui-translator';
import { SessionHistory } from './session-history';
import { useSessionInfo } from './use-session-info';

/** How long the core keeps a cookie that would otherwise end with the application. */
const KEPT_DAYS = 14;

/**
 * Switch and note beneath it have separate sources: the switch shows the stored service record,
 * while the note shows what the core last reported through useSessionInfo. The same session object
 * goes to SessionHistory, so one refresh after a change serves both.
 */
export function SignInSessionSection({ service }: { service: ServiceInstance }) {
  const { t } = useTranslator();
  const session = useSessionInfo(service.id);
  const { info } = session;
  const isKept = resolveKeepSignedIn(service);
  // Ends up false, undefined or true. With the switch off, or before any info has arrived, it is
  // falsy, and filter(Boolean) then drops the extra sentence, so the info text holds no stray
  // "false" or "undefined".
  const needsKeyring = isKept && info?.insecureReason?.startsWith('linux_');

  // The refresh has to wait for the update; asked earlier, the core could still answer with the
  // state from before the change.
  async function change(keepSignedIn: boolean) {
    await updateService(service.id, { keepSignedIn });
    session.refresh();
  }

  return (
    <>
      <SettingsSection title={t('serviceSettings.keepSignedIn.section')}>
        <SwitchSetting
          anchor="service.keepSignedIn"
          label={t('serviceSettings.keepSignedIn.title')}
          description={t('serviceSettings.keepSignedIn.body')}
          info={[
            t('serviceSettings.keepSignedIn.info', { days: KEPT_DAYS }),
            needsKeyring && t('serviceSettings.keepSignedIn.infoLinux'),
          ]
            .filter(Boolean)
            .join(' ')}
          checked={isKept}
          onChange={(isOn) => void change(isOn)}
        >
          <KeepingState isKept={isKept} info={info} />
        </SwitchSetting>
      </SettingsSection>
      <PageVisibilityChoice service={service} />
      <SessionHistory session={session} />
    </>
  );
}

/** Says nothing while the core has not taken the switch over yet. */
function KeepingState({ isKept, info }: { isKept: boolean; info: SessionKeepInfo | null }) {
  const { t } = useTranslator();
  // Decided by the switch alone and before info is looked at, because info outlives a refresh and
  // may still describe the time when the switch was on.
  if (!isKept) {
    return (
      <p className="flex gap-1.5 text-caption text-muted">
        <CircleMinus aria-hidden className="mt-px size-4 shrink-0" />
        {t('serviceSettings.keepSignedIn.off')}
      </p>
    );
  }
  if (info?.cookiePersistence === 'active') {
    return (
      <p className="flex gap-1.5 text-caption text-muted">
        <ShieldCheck aria-hidden className="mt-px size-4 shrink-0 text-success" />
        {t('serviceSettings.keepSignedIn.active')}
      </p>
    );
  }
  // Null info, as during the first query or after a failed one, turns the optional chain into
  // undefined and ends here, as does a persistence value that has no note. Below this line info is
  // known to be present.
  if (info?.cookiePersistence !== 'insecure_store') return null;
  // The reason is translated on its own and then placed inside the title. Without a reason the
  // title falls back to the general wording. A new reason value needs a text under this key
  // prefix.
  const reason = info.insecureReason && t(`serviceSettings.keepSignedIn.insecureReason.${info.insecureReason}`);
  const title = reason
    ? t('serviceSettings.keepSignedIn.insecureTitleReason', { reason })
    : t('serviceSettings.keepSignedIn.insecureTitle');
  return (
    <Callout tone="warning" title={title}>
      {t('serviceSettings.keepSignedIn.insecureBody')}
    </Callout>
  );
}

function PageVisibilityChoice({ service }: { service: ServiceInstance }) {
  const { t } = useTranslator();
  const entry = useCatalogEntry(service.type);
  // Null in place of the service leaves its own choice out, so this is the mode that the catalogue
  // entry leads to. The badge therefore stays put while the selection moves: with a default of
  // 'browser' and a choice of 'always', the second card is selected and the first keeps the badge.
  const byDefault = resolvePageVisibilityMode(entry, null);
  return (
    <SettingAnchor id="service.pageVisibility">
      <SettingsSubsectionHead
        title={t('serviceSettings.pageVisibility.title')}
        description={t('serviceSettings.pageVisibility.reloadNote')}
        info={t('serviceSettings.pageVisibility.info')}
      />
      <RadioCards
        ariaLabel={t('serviceSettings.pageVisibility.title')}
        columns={2}
        value={resolvePageVisibilityMode(entry, service)}
        onChange={(pageVisibility) => void updateService(service.id, { pageVisibility })}
        options={(['browser', 'always'] as const).map((value) => ({
          value,
          title: t(`serviceSettings.pageVisibility.${value}`),
          description: t(`serviceSettings.pageVisibility.${value}Body`),
          badge: value === byDefault && <StatusBadge>{t('serviceSettings.pageVisibility.default')}</StatusBadge>,
        }))}
      />
    </SettingAnchor>
  );
}
