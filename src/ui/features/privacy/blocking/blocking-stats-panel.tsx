// How much was blocked, where most of it, and by which lists.
import type { PrivacyStats } from '../../../../shared/privacy/privacy-stats';
import { Callout } from '../../../kit/controls/callout';
import { InfoTip } from '../../../kit/controls/info-tip';
import { StatusBadge } from '../../../kit/icons/status-badge';
import { ConfigureButton, ServiceLine } from '../../../kit/settings-widgets/service-line';
import { SettingsSection } from '../../../kit/settings-widgets/settings-section';
import { useAppStore } from '../../../state/store/app-store';
import { useTranslator } from '../../../texts/ui-translator';

const LISTED_SERVICES = 5;

export function BlockingStatsPanel() {
  const { t, tp } = useTranslator();
  // Empty until the first stats arrive. The panel then shows a total of 0 and no foot, so it
  // doesn't warn of missing lists before anything is known about them.
  const stats = useAppStore((state) => state.privacyStats);
  // Services with a count of 0 are dropped before sorting, so they neither take one of the listed
  // places nor add to the number of others. Equal counts keep the order of the record, as the sort
  // is stable.
  const counts = Object.entries(stats?.blockedByService ?? {})
    .filter(([, count]) => count > 0)
    .sort(([, a], [, b]) => b - a);
  // Negative when fewer services are counted than fit: 3 give -2, and the line about others
  // appears only above 0.
  const others = counts.length - LISTED_SERVICES;
  return (
    <SettingsSection>
      <div className="px-4 py-3">
        <div className="flex items-center gap-1 text-caption text-muted">
          {t('privacy.adblock.statsTitle')}
          <InfoTip content={t('privacy.adblock.safety')} label={t('privacy.adblock.statsTitle')} />
        </div>
        <p data-testid="blocked-total" className="font-semibold text-title tabular-nums">
          {tp('privacy.adblock.statsTotal', stats?.totalBlocked ?? 0)}
        </p>
      </div>
      {counts.length === 0 && <p className="px-4 py-3 text-body-sm text-muted">{t('privacy.adblock.statsNone')}</p>}
      {counts.slice(0, LISTED_SERVICES).map(([id, count]) => (
        <BlockedLine key={id} serviceId={id} count={count} />
      ))}
      {others > 0 && <p className="px-4 py-3 text-caption text-muted">{tp('privacy.adblock.statsOthers', others)}</p>}
      {stats && <ListsFoot stats={stats} />}
    </SettingsSection>
  );
}

function BlockedLine({ serviceId, count }: { serviceId: string; count: number }) {
  const { t, tp } = useTranslator();
  // The stats may name an id that is not among the services. Such a line shows the bare id beside
  // an empty square and has no button, as there is no service to configure.
  const service = useAppStore(({ services }) => services.find(({ id }) => id === serviceId));
  const blocked = (
    <span className="text-body-sm text-muted tabular-nums">{tp('privacy.adblock.statsPerService', count)}</span>
  );
  if (!service) {
    return (
      <div className="flex min-h-14 items-center gap-3 px-4 py-2">
        <span className="size-8 shrink-0 rounded-md bg-surface-hover" />
        <p className="min-w-0 flex-1 truncate font-medium text-body-sm">{serviceId}</p>
        {blocked}
      </div>
    );
  }
  // Only the modes 'on' and 'off' get a badge; with another value the line shows just the count
  // and the button.
  return (
    <ServiceLine service={service}>
      {service.adblock === 'on' && <StatusBadge tone="success">{t('privacy.adblock.modeOn')}</StatusBadge>}
      {service.adblock === 'off' && <StatusBadge>{t('privacy.adblock.modeOff')}</StatusBadge>}
      {blocked}
      <ConfigureButton service={service} tab="privacy" />
    </ServiceLine>
  );
}

/**
 * `lists` and `rules` may be missing from the stats and then count as none. A null version is the
 * sign for missing lists and is answered first, since both texts below need a version.
 */
function ListsFoot({ stats: { listsVersion: version, lists = [], rules = 0 } }: { stats: PrivacyStats }) {
  const { t, tp } = useTranslator();
  if (version === null) {
    return (
      <div className="p-3">
        <Callout tone="warning">{t('privacy.adblock.listsMissing')}</Callout>
      </div>
    );
  }
  // Without list names the text falls back to the version alone, and the number of rules is left
  // out with them.
  const names = lists.map(({ name }) => name).join(', ');
  return (
    <p className="px-4 py-3 text-caption text-muted">
      {names === ''
        ? t('privacy.adblock.lists', { version })
        : t('privacy.adblock.listsNamed', { names, rules: tp('privacy.adblock.rulesCount', rules), version })}
    </p>
  );
}
