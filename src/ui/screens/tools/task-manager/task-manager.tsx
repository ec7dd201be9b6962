// What each service costs the computer, and how to get some of that back.
import { Cpu, MemoryStick } from 'lucide-react';
import { useRef } from 'react';
import {
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogRoot,
  DialogTitle,
} from '../../../kit/dialogs/dialog';
import { closeTasks, useIsDialogOpen } from '../../../logic/dialogs/dialog-store';
import { useAppStore } from '../../../state/store/app-store';
import { useNow } from '../../../texts/clocks';
import { formatTimeOrDate } from '../../../texts/time-format';
import { useTranslator } from '../../../texts/ui-translator';
import { AppRow, HEADING_CELL, ServiceRow } from './task-rows';
import { formatCpu, formatMemory } from './usage-texts';
import { useSystemMetrics } from './use-system-metrics';

/**
 * Opening is done through the dialog store, and this component only closes. The metrics hook is
 * called in TaskTable and not here, so it runs only while the table is mounted.
 */
export function TaskManager() {
  const { t } = useTranslator();
  const isOpen = useIsDialogOpen('tasks');
  const box = useRef<HTMLDivElement>(null);
  return (
    <DialogRoot open={isOpen} onOpenChange={(next) => !next && closeTasks()}>
      <DialogContent
        ref={box}
        size="lg"
        data-testid="task-manager"
        onOpenAutoFocus={(event) => {
          // Stops the dialog's own choice of a first control to focus; the box itself takes the
          // focus instead.
          event.preventDefault();
          box.current?.focus();
        }}
      >
        <DialogHeader>
          <DialogTitle>{t('tasks.title')}</DialogTitle>
          <DialogDescription>{t('tasks.subtitle')}</DialogDescription>
        </DialogHeader>
        <TaskTable />
      </DialogContent>
    </DialogRoot>
  );
}

/**
 * Rows come from the services in the store, not from the metrics. A service without a sample
 * therefore still has a row, with its use undefined, and so does the app before the first sample.
 * The totals go the other way: they add up whatever the metrics contain.
 */
function TaskTable() {
  const translator = useTranslator();
  const { t, lang } = translator;
  const { metrics, hasFailed, order } = useSystemMetrics();
  const services = useAppStore((state) => state.services);
  const now = useNow(1_000);

  // An id missing from order is placed after all known ones; the bare -1 of indexOf would put it
  // first. With order ['b', 'a'], b gets 0, a gets 1 and a new service c gets 2.
  const placeOf = (id: string) => (order.includes(id) ? order.indexOf(id) : order.length);
  // toSorted returns a new array, which matters because services belongs to the store and must not
  // be reordered in place. The sort is stable, so several services missing from order keep the
  // order they have in the store.
  const rows = services.toSorted((a, b) => placeOf(a.id) - placeOf(b.id));
  // The app's own use counts in both the scale and the totals.
  const all = metrics ? [metrics.app, ...metrics.services] : [];
  // The shared scale for all rows. Uses of 300, 120 and 450 MB give 450. The 1 keeps it above zero
  // when there are no metrics yet or all readings are smaller, where Math.max without arguments
  // would give -Infinity.
  const mostMB = Math.max(1, ...all.map(({ memoryMB }) => memoryMB));
  // Sums one figure, picked by read, over the app and the services. Without metrics the sum would
  // be 0, so the footer checks metrics first and shows a dash rather than a false zero.
  const total = (read: (use: (typeof all)[number]) => number) => all.reduce((sum, use) => sum + read(use), 0);

  // A failure comes first, even if there are metrics to show. Otherwise the time of the sample is
  // given, and the hint stands there until the first sample arrives.
  function note() {
    if (hasFailed) return t('tasks.failed');
    return metrics ? t('tasks.updated', { time: formatTimeOrDate(metrics.sampledAt, now, lang) }) : t('tasks.hint');
  }

  return (
    <>
      <DialogBody className="border-line border-t pb-2">
        <table className="w-full table-fixed border-collapse text-left text-body-sm">
          <thead className="sticky top-0 z-1 bg-surface">
            <tr>
              <th scope="col" className={HEADING_CELL}>
                {t('tasks.service')}
              </th>
              <th scope="col" className={`${HEADING_CELL} w-32`}>
                {t('tasks.status')}
              </th>
              <th scope="col" className={`${HEADING_CELL} w-18 text-right`}>
                {t('tasks.cpu')}
              </th>
              <th scope="col" aria-sort="descending" className={`${HEADING_CELL} w-26 text-right`}>
                {t('tasks.memory')}
              </th>
              <th scope="col" className="w-22">
                <span className="sr-only">{t('tasks.actions')}</span>
              </th>
            </tr>
          </thead>
          <tbody className="divide-y divide-line">
            <AppRow use={metrics?.app} mostMB={mostMB} />
            {rows.map((service) => (
              <ServiceRow
                key={service.id}
                service={service}
                use={metrics?.services.find(({ serviceId }) => serviceId === service.id)}
                mostMB={mostMB}
              />
            ))}
            {rows.length === 0 && (
              <tr>
                <td colSpan={5} className="py-6 text-center text-muted">
                  {t('tasks.empty')}
                </td>
              </tr>
            )}
          </tbody>
        </table>
      </DialogBody>
      <DialogFooter className="gap-4 text-caption">
        <p role="status" className="mr-auto min-w-0 text-muted">
          {note()}
        </p>
        <span className="text-muted">{t('tasks.total')}</span>
        <span className="flex items-center gap-1.5 font-medium tabular-nums">
          <Cpu aria-label={t('tasks.cpu')} className="size-4 text-subtle" />
          {metrics
            ? formatCpu(
                translator,
                total(({ cpuPercent }) => cpuPercent),
              )
            : '—'}
        </span>
        <span className="flex items-center gap-1.5 font-medium tabular-nums">
          <MemoryStick aria-label={t('tasks.memory')} className="size-4 text-subtle" />
          {metrics
            ? formatMemory(
                translator,
                total(({ memoryMB }) => memoryMB),
              )
            : '—'}
        </span>
      </DialogFooter>
    </>
  );
}
