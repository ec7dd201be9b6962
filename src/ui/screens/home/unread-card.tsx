// How many messages wait, and where.
import { Check } from 'lucide-react';
import { useShallow } from 'zustand/react/shallow';
import { cn } from '../../kit/controls/class-names';
import { serviceColor } from '../../logic/model/service-color';
import { useResolvedTheme } from '../../logic/theme/use-theme';
import { useAppStore } from '../../state/store/app-store';
import { countsForBadge, servicesWithUnread, unreadTotal } from '../../state/store/counts';
import { selectWorkspaceServices } from '../../state/store/selectors';
import { useTranslator } from '../../texts/ui-translator';
import { CARD_CLASS } from './home-blocks';

/**
 * Adds up the unread messages of the services that the workspace selector returns, and shows
 * either a "caught up" card or the total with the number of services behind it. Both forms carry
 * the same test id. The bar below the total reads the store itself and splits its length by
 * service. It is mounted only while the total is not zero.
 */
export function UnreadCard() {
  const { t, tp, num } = useTranslator();
  const total = useAppStore((state) => unreadTotal(selectWorkspaceServices(state), state.states));
  const serviceCount = useAppStore((state) => servicesWithUnread(selectWorkspaceServices(state), state.states));
  if (total === 0) {
    return (
      <section className={cn(CARD_CLASS, 'flex items-center gap-4')} data-testid="unread-card">
        <span className="flex size-12 shrink-0 items-center justify-center rounded-xl bg-success-soft text-success">
          <Check aria-hidden className="size-6" strokeWidth={2.4} />
        </span>
        <div className="min-w-0">
          <h3 className="font-semibold text-subtitle">{t('home.allCaughtUp')}</h3>
          <p className="text-body-sm text-muted">{t('home.allCaughtUpBody')}</p>
        </div>
      </section>
    );
  }
  return (
    <section className={cn(CARD_CLASS, 'flex flex-col')} data-testid="unread-card">
      <h3 className="flex flex-wrap items-baseline gap-x-2.5">
        <span className="font-semibold text-[40px] leading-11 tracking-tight">{num(total)}</span>
        <span className="font-medium text-subtitle">{tp('home.unreadLabel', total)}</span>
      </h3>
      <p className="text-body-sm text-muted">{tp('home.unreadAcross', serviceCount)}</p>
      <UnreadSplitBar />
    </section>
  );
}

/** One piece for each service, as long as its share. */
function UnreadSplitBar() {
  // This list and the counts below are matched by position. Both come from the same selector, and
  // neither may be filtered or sorted on its own, or pieces would get the colour and title of
  // another service.
  const services = useAppStore(selectWorkspaceServices);
  const catalog = useAppStore((state) => state.catalog);
  const theme = useResolvedTheme();
  // Services that do not count for the badge stay in the array as zero, which keeps the positions
  // intact. A missing state is zero too, and a negative number is raised to zero. The array is new
  // on each run, so useShallow compares its numbers one by one.
  const counts = useAppStore(
    useShallow((state) =>
      selectWorkspaceServices(state).map((service) =>
        countsForBadge(service) ? Math.max(0, state.states[service.id]?.unread ?? 0) : 0,
      ),
    ),
  );
  // Divides the space reserved for minimum widths. Counts of 6 and 2 grow in the ratio 3 to 1,
  // each at least 6px wide on a bar of normal length. With a hundred pieces the minimum falls to
  // 0.7% each if that is less than 6px, so the minimums together take at most 70%. Zero is never
  // divided by, because the width is computed only for a service with a count.
  const pieces = counts.filter((count) => count > 0).length;
  return (
    <div aria-hidden className="mt-auto pt-4">
      <div className="flex gap-px overflow-hidden rounded-full">
        {services.map(
          ({ id, name, type }, place) =>
            counts[place]! > 0 && (
              <span
                key={id}
                title={`${name}: ${counts[place]}`}
                className="h-2 basis-0"
                style={{
                  flexGrow: counts[place],
                  minWidth: `min(6px, ${70 / pieces}%)`, // also a hundred services fit in
                  background: serviceColor(catalog, type, theme),
                }}
              />
            ),
        )}
      </div>
    </div>
  );
}
