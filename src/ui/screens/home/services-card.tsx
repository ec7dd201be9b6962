// How many services there are and how they are doing.
import { Fragment, type ReactNode } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { cn } from '../../kit/controls/class-names';
import { Tooltip } from '../../kit/controls/tooltip';
import { ServiceIconTile } from '../../kit/icons/service-icon-tile';
import { activateService } from '../../logic/actions/services';
import { displayServiceStates } from '../../logic/model/display-service-state';
import type { AppState } from '../../state/store/app-state';
import { useAppStore } from '../../state/store/app-store';
import { serviceStatusBreakdown } from '../../state/store/counts';
import { selectWorkspaceServices } from '../../state/store/selectors';
import { useTranslator } from '../../texts/ui-translator';
import { CARD_CLASS } from './home-blocks';

/**
 * Sums up the services that the workspace selector returns: their number, a breakdown by status
 * and a row of icons cut off at seven. The breakdown subscribes to the store on its own, so a
 * change of status alone does not have to render the icons again. Its error part is a button that
 * activates the first service with a problem.
 */
const SHOWN_ICONS = 7;

export function ServicesCard() {
  const { t, tp } = useTranslator();
  const services = useAppStore(selectWorkspaceServices);
  // Ten services give seven icons and "+3". With seven or fewer this is zero or negative, and the
  // chip stays away.
  const more = services.length - SHOWN_ICONS;
  return (
    <section className={cn(CARD_CLASS, 'flex flex-col')} data-testid="services-card">
      <h3 className="text-caption text-muted">{t('home.servicesTitle')}</h3>
      <p className="font-semibold text-headline">{tp('home.servicesStat', services.length)}</p>
      <ServicesBreakdown />
      <div aria-hidden className="mt-auto flex pt-4">
        {services.slice(0, SHOWN_ICONS).map(({ id, type, name, iconDataUrl }) => (
          <ServiceIconTile
            key={id}
            type={type}
            name={name}
            icon={iconDataUrl}
            size={30}
            className="-mr-[3px] ring-2 ring-surface"
          />
        ))}
        {more > 0 && (
          <span className="flex h-7.5 min-w-7.5 items-center justify-center rounded-[9px] bg-pressed px-1 font-medium text-micro text-muted ring-2 ring-surface">
            +{more}
          </span>
        )}
      </div>
    </section>
  );
}

/**
 * Flattens the breakdown into values that can be compared one by one. The names are joined into
 * one string because a fresh array would never equal the one before, and the shallow comparison in
 * ServicesBreakdown would then see a change each time.
 */
function selectBreakdown(state: AppState) {
  const services = selectWorkspaceServices(state);
  const { errorIds, ...counts } = serviceStatusBreakdown(services, displayServiceStates(services, state));
  return { ...counts, firstProblem: errorIds[0], names: errorIds.map((id) => nameOf(state, id)).join(', ') };
}
/**
 * Falls back to the id, so the tooltip has something to show even when no service matches.
 */
const nameOf = ({ services }: AppState, id: string) => services.find((service) => service.id === id)?.name ?? id;

function ServicesBreakdown() {
  const { t, tp } = useTranslator();
  const { firstProblem, names, ...counts } = useAppStore(useShallow(selectBreakdown));
  // The fixed array sets the order of the text, and statuses with a count of zero drop out. Three
  // ready and one error give two parts, with a dot before the second only.
  const parts = (['ready', 'error', 'disabled', 'hibernated'] as const).filter((key) => counts[key] > 0);

  // Without a problem this is false, which React renders as nothing. It takes the place of the
  // plain text for the error part below.
  const problems: ReactNode = firstProblem !== undefined && (
    <Tooltip content={t('home.openProblem', { names })}>
      <button
        type="button"
        className="rounded-xs font-medium text-danger underline-offset-3 hover:underline"
        onClick={() => void activateService(firstProblem)}
      >
        {tp('home.breakdown.error', counts.error)}
      </button>
    </Tooltip>
  );
  return (
    <p className="text-body-sm text-muted">
      {parts.map((key, place) => (
        <Fragment key={key}>
          {place > 0 && ' · '}
          {key === 'error' ? problems : tp(`home.breakdown.${key}`, counts[key])}
        </Fragment>
      ))}
    </p>
  );
}
