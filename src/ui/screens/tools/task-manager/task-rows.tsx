// The rows of the task manager: one for the application itself, one for each service.
import { Moon, Power, RotateCw, Sun } from 'lucide-react';
import type { ReactNode } from 'react';
import type { SystemMetrics } from '../../../../shared/app/system-metrics';
import type { ServiceInstance } from '../../../../shared/services/service';
import { Button } from '../../../kit/controls/button';
import { Tooltip } from '../../../kit/controls/tooltip';
import { LogoMark } from '../../../kit/icons/brand-mark';
import { ServiceIconTile } from '../../../kit/icons/service-icon-tile';
import { StatusDot, type StatusDotProps } from '../../../kit/settings-widgets/status-dot';
import { serviceAction, updateService } from '../../../logic/actions/services';
import { useAppStore } from '../../../state/store/app-store';
import { isServiceLocked } from '../../../state/store/selectors';
import { useTranslator } from '../../../texts/ui-translator';
import { formatCpu, formatMemory } from './usage-texts';

export const HEADING_CELL = 'py-2 font-medium text-caption text-subtle';
const MIN_BAR_PERCENT = 4;

/**
 * Undefined stands for a row without figures, which is something other than a use of zero.
 */
type Use = Pick<SystemMetrics['app'], 'cpuPercent' | 'memoryMB'> | undefined;
type UseCellsProps = { use: Use; mostMB: number };

/**
 * Returns two cells in a fragment, so they sit directly in the caller's row and must match its
 * columns. Both branches give the same number of cells.
 */
function UseCells({ use, mostMB }: UseCellsProps) {
  const translator = useTranslator();
  if (!use) {
    return (
      <>
        <td className="text-right text-subtle">—</td>
        <td className="text-right text-subtle">—</td>
      </>
    );
  }
  // The bar shows memory relative to mostMB: 100 of 400 MB gives 25 percent. With 4 of 400 MB the
  // true share is 1 percent, so the minimum of 4 keeps a sliver visible. A share above 100 would
  // be cut off by the overflow-hidden track.
  const share = Math.max(MIN_BAR_PERCENT, (use.memoryMB / mostMB) * 100);
  return (
    <>
      <td className="text-right tabular-nums">{formatCpu(translator, use.cpuPercent)}</td>
      <td className="text-right tabular-nums">
        {formatMemory(translator, use.memoryMB)}
        <span aria-hidden className="mt-1 ml-auto block h-1 w-16 overflow-hidden rounded-full bg-pressed">
          <span
            className="block h-full rounded-full bg-accent transition-[width] duration-300"
            style={{ width: `${share}%` }}
          />
        </span>
      </td>
    </>
  );
}

/**
 * The text is cut with an ellipsis when the column is narrow, and the dot beside it only repeats
 * in colour what the text says.
 */
function StatusCell({ tone, children }: { tone: StatusDotProps['tone']; children: ReactNode }) {
  return (
    <td>
      <span className="flex items-center gap-2 text-caption text-muted">
        <StatusDot tone={tone} />
        <span className="truncate">{children}</span>
      </span>
    </td>
  );
}

/**
 * The status is fixed to ready, since this row draws the very application that is running. Until
 * the first figures arrive the process count reads 0 and UseCells shows dashes. The empty last
 * cell stands where ServiceRow has its buttons, so both kinds of row have five columns.
 */
export function AppRow({ use, mostMB }: { use: SystemMetrics['app'] | undefined; mostMB: number }) {
  const { t, tp } = useTranslator();
  return (
    <tr className="h-13">
      <th scope="row" className="font-medium">
        <span className="flex items-center gap-3">
          <LogoMark size={28} />
          <span className="min-w-0">
            <span className="block truncate">{t('tasks.app')}</span>
            <span className="block truncate font-normal text-micro text-subtle">
              {tp('tasks.appDetail', use?.processCount ?? 0)}
            </span>
          </span>
        </span>
      </th>
      <StatusCell tone="success">{t('status.ready')}</StatusCell>
      <UseCells use={use} mostMB={mostMB} />
      <td />
    </tr>
  );
}

/**
 * A status used by ServiceRow needs an entry here, or its lookup no longer type-checks. With `as
 * const` the values stay literal types that fit the tone of StatusDot instead of widening to
 * string.
 */
const STATUS_TONES = {
  ready: 'success',
  loading: 'accent',
  error: 'danger',
  hibernated: 'muted',
  disabled: 'muted',
  idle: 'muted',
} as const;

/**
 * Everything but the service is gathered in `usage` and handed on to UseCells unchanged, so a new
 * prop in UseCellsProps passes through without a change here.
 */
export function ServiceRow({ service, ...usage }: { service: ServiceInstance } & UseCellsProps) {
  const { t } = useTranslator();
  // A service that has no entry in `states` counts as idle. The selector returns a plain string,
  // so the row renders again when its own status changes and not at every change of another
  // service.
  const running = useAppStore(({ states }) => states[service.id]?.status ?? 'idle');
  // A service that is switched off shows as disabled whatever its last state was: with enabled
  // false and a state of ready, the dot is muted and the text is that of disabled. RowActions
  // below still gets its isAsleep from `running`, and looks at enabled itself first.
  const status = service.enabled ? running : 'disabled';
  return (
    <tr className="h-13">
      <th scope="row" className="pr-3 font-medium">
        <span className="flex items-center gap-3">
          <ServiceIconTile type={service.type} name={service.name} icon={service.iconDataUrl} size={28} />
          <span className="truncate" title={service.name}>
            {service.name}
          </span>
        </span>
      </th>
      <StatusCell tone={STATUS_TONES[status]}>
        {status === 'idle' ? t('tasks.notRunning') : t(`status.${status}`)}
      </StatusCell>
      <UseCells {...usage} />
      <td>
        <span className="flex justify-end gap-1">
          <RowActions service={service} isAsleep={running === 'hibernated' || running === 'idle'} />
        </span>
      </td>
    </tr>
  );
}

/**
 * Picks the buttons in two steps: a disabled service can only be enabled, an enabled one can be
 * reloaded and either woken or hibernated. The clicks start an action and do not wait for it; the
 * row changes once the store does.
 */
function RowActions({ service: { id, name, enabled }, isAsleep }: { service: ServiceInstance; isAsleep: boolean }) {
  const { t } = useTranslator();
  // This hook has to stay above the early return, because React needs the same hooks in the same
  // order at each render, also when `enabled` flips.
  const isLocked = useAppStore((state) => isServiceLocked(state, id));
  if (!enabled) {
    return (
      <RowAction label={t('tasks.enable')} name={name} onClick={() => void updateService(id, { enabled: true })}>
        <Power aria-hidden />
      </RowAction>
    );
  }
  // The lock holds back reloading and hibernating, but not waking, which gets no isLocked and so
  // falls back to false.
  return (
    <>
      <RowAction
        label={t('tasks.reload')}
        name={name}
        isLocked={isLocked}
        onClick={() => void serviceAction('services:reload', id)}
      >
        <RotateCw aria-hidden />
      </RowAction>
      {isAsleep ? (
        <RowAction label={t('tasks.wake')} name={name} onClick={() => void serviceAction('services:wake', id)}>
          <Sun aria-hidden />
        </RowAction>
      ) : (
        <RowAction
          label={t('tasks.hibernate')}
          name={name}
          isLocked={isLocked}
          onClick={() => void serviceAction('services:hibernate', id)}
        >
          <Moon aria-hidden />
        </RowAction>
      )}
    </>
  );
}

type RowActionProps = { label: string; name: string; isLocked?: boolean; onClick: () => void; children: ReactNode };

/**
 * The service name is part of the aria-label, as the same icons recur in each row and would
 * otherwise sound alike. aria-disabled only announces the lock and does not stop a click, so the
 * handler is taken away as well. The tooltip then gives the reason instead of the label.
 */
function RowAction({ label, name, isLocked = false, onClick, children }: RowActionProps) {
  const { t } = useTranslator();
  return (
    <Tooltip content={isLocked ? t('sidebar.serviceLocked') : label}>
      <Button
        variant="ghost"
        size="icon-sm"
        aria-label={`${label} ${name}`}
        // Not `disabled`, which would also keep the tooltip with the reason from coming up.
        aria-disabled={isLocked}
        onClick={isLocked ? undefined : onClick}
        className="aria-disabled:pointer-events-auto"
      >
        {children}
      </Button>
    </Tooltip>
  );
}
