// The services that wait for the user, each with what helps.
import { CircleAlert, RotateCw, TriangleAlert, Unplug, UserRound } from 'lucide-react';
import { useShallow } from 'zustand/react/shallow';
import { Button } from '../../kit/controls/button';
import { cn } from '../../kit/controls/class-names';
import { Tooltip } from '../../kit/controls/tooltip';
import { ServiceIconTile } from '../../kit/icons/service-icon-tile';
import { StatusBadge } from '../../kit/icons/status-badge';
import { activateService, serviceAction } from '../../logic/actions/services';
import { displayServiceStates } from '../../logic/model/display-service-state';
import { useAppStore } from '../../state/store/app-store';
import { isServiceLocked, selectWorkspaceServices } from '../../state/store/selectors';
import { useTranslator } from '../../texts/ui-translator';
import { type AttentionKind, servicesNeedingAttention } from './attention';
import { HomeSection } from './home-blocks';

/**
 * Lists the services that fail to load or wait for a sign-in, with buttons to reload or open them.
 * The list derives a record of service id to kind from the store and passes just these two on;
 * each row then reads its own service and lock state. The kind picks the icon, colour, text and
 * buttons, so a new kind needs an icon here and a text under home.attention.
 */
const ICONS = { error: CircleAlert, proxy: Unplug, signedOut: UserRound } as const;

export function AttentionList() {
  const { t } = useTranslator();
  // The record is built anew on each run, but its values are plain strings. With useShallow the
  // list therefore renders again only when a service joins, leaves or changes its kind, or when
  // the language changes.
  const kinds = useAppStore(
    useShallow((state) => {
      // The same services go into both calls, so that each one is judged by the state worked out
      // for it.
      const services = selectWorkspaceServices(state);
      return servicesNeedingAttention(services, displayServiceStates(services, state));
    }),
  );
  // Follows the order in which the record was filled, which is that of the services. Ids that look
  // like whole numbers would be moved to the front by JavaScript.
  const rows = Object.entries(kinds);
  // The whole section goes, heading included, so the home screen shows no empty frame.
  if (rows.length === 0) return null;
  return (
    <HomeSection
      testId="attention"
      icon={<TriangleAlert aria-hidden className="size-4 shrink-0 text-warning" />}
      title={
        <>
          {t('home.attentionTitle')}
          <StatusBadge tone="warning">{rows.length}</StatusBadge>
        </>
      }
    >
      <ul className="divide-y divide-line overflow-hidden rounded-xl border border-line bg-surface shadow-low">
        {rows.map(([id, kind]) => (
          <AttentionRow key={id} serviceId={id} kind={kind} />
        ))}
      </ul>
    </HomeSection>
  );
}

/**
 * Reload is offered for failures but not for a missing sign-in, which a reload would not supply.
 * The service's name is added to both button labels, as otherwise all rows would sound the same to
 * a screen reader.
 */
function AttentionRow({ serviceId, kind }: { serviceId: string; kind: AttentionKind }) {
  const { t } = useTranslator();
  const service = useAppStore(({ services }) => services.find(({ id }) => id === serviceId));
  // Disables the reload button, not the one that opens the service. The tooltip hangs on a span
  // around that button, because a disabled button does not reliably report the pointer.
  const isLocked = useAppStore((state) => isServiceLocked(state, serviceId));
  // The row looks its service up by id and may find it removed before the list has dropped the
  // row. Stays below the hooks.
  if (!service) return null;
  const Icon = ICONS[kind];
  const { name } = service;
  const openLabel = t(kind === 'signedOut' ? 'home.attention.signIn' : 'home.attention.open');
  return (
    <li className="flex items-center gap-3 px-4 py-2.5">
      <ServiceIconTile type={service.type} name={name} icon={service.iconDataUrl} size={32} />
      <div className="min-w-0 flex-1">
        <p className="truncate font-medium text-body-sm">{name}</p>
        <p
          className={cn('flex items-center gap-1 text-caption', kind === 'signedOut' ? 'text-warning' : 'text-danger')}
        >
          <Icon aria-hidden className="size-3.5 shrink-0" />
          {t(`home.attention.${kind}`)}
        </p>
      </div>
      {kind !== 'signedOut' && (
        <Tooltip content={t('sidebar.serviceLocked')} disabled={!isLocked}>
          <span>
            <Button
              variant="ghost"
              size="sm"
              disabled={isLocked}
              aria-label={`${t('home.attention.reload')} ${name}`}
              onClick={() => void serviceAction('services:reload', serviceId)}
            >
              <RotateCw aria-hidden />
              <span className="max-[899px]:hidden">{t('home.attention.reload')}</span>
            </Button>
          </span>
        </Tooltip>
      )}
      <Button size="sm" aria-label={`${openLabel} ${name}`} onClick={() => void activateService(serviceId)}>
        {openLabel}
      </Button>
    </li>
  );
}
