// The services to send.
import { LockKeyhole } from 'lucide-react';
import { useEffect, useId, useRef } from 'react';
import { MAX_TRANSFER_SERVICES } from '../../../../../shared/online/transfer-contract';
import type { ServiceInstance } from '../../../../../shared/services/service';
import { Callout } from '../../../../kit/controls/callout';
import { Checkbox } from '../../../../kit/controls/checkbox';
import { ServiceIcon } from '../../../../kit/icons/service-icon';
import { StatusBadge } from '../../../../kit/icons/status-badge';
import { useAppStore } from '../../../../state/store/app-store';
import { useTranslator } from '../../../../texts/ui-translator';
import { transferServiceState } from '../transfer-rules';

/**
 * Lists the app's services as checkboxes and reports each change as a whole new list of ids. It
 * keeps no ticks of its own: the caller owns the selection and passes it back in. Each row asks
 * the transfer rules for its service's state, which decides both its badge and whether it can be
 * ticked.
 */
type ServicePickerProps = { selected: readonly string[]; onChange: (ids: readonly string[]) => void };

function ServiceRow({
  service: { id, type, name, iconDataUrl },
  selected,
  onChange,
}: ServicePickerProps & { service: ServiceInstance }) {
  const { t } = useTranslator();
  const boxId = useId();
  const state = useAppStore((app) => transferServiceState(app, id));
  // A ticked row can be unticked in any state. An unticked one is enabled only if its state is
  // 'ok' and the selection is below the limit, so at the limit the user has to drop one service
  // before adding another.
  const isSelected = selected.includes(id);
  const row = useRef<HTMLLabelElement>(null);
  // The ref keeps the value of the first render. Following the live value instead would make the
  // list scroll whenever the user ticks a row.
  const isSelectedAtFirst = useRef(isSelected).current;
  useEffect(() => {
    // Brings a preselected service into view in the short scrolling list; 'nearest' moves nothing
    // if the row is already visible.
    if (isSelectedAtFirst) row.current?.scrollIntoView({ block: 'nearest' });
  }, [isSelectedAtFirst]);
  return (
    <label ref={row} htmlFor={boxId} className="flex items-center gap-3 px-3.5 py-2 text-body-sm hover:bg-hover">
      <Checkbox
        id={boxId}
        aria-label={name}
        checked={isSelected}
        disabled={!isSelected && (state !== 'ok' || selected.length >= MAX_TRANSFER_SERVICES)}
        onCheckedChange={() => onChange(isSelected ? selected.filter((other) => other !== id) : [...selected, id])}
      />
      <ServiceIcon type={type} name={name} icon={iconDataUrl} size={20} />
      <span className="min-w-0 flex-1 truncate">{name}</span>
      {state !== 'ok' && (
        <StatusBadge tone={state === 'locked' ? 'warning' : 'info'}>
          {state === 'locked' && <LockKeyhole aria-hidden />}
          {t(`transfer.send.${state}`)}
        </StatusBadge>
      )}
    </label>
  );
}

export function ServicePicker({ selected, onChange }: ServicePickerProps) {
  const { t } = useTranslator();
  const services = useAppStore((app) => app.services);
  // Looks at all services, ticked or not, so the note appears as soon as one listed row is locked.
  // The hook has to stay above the early return, since React needs the same hooks on every render.
  const hasLocked = useAppStore((app) => app.services.some(({ id }) => transferServiceState(app, id) === 'locked'));
  if (services.length === 0) return <Callout tone="neutral">{t('transfer.send.noServices')}</Callout>;
  return (
    <>
      <div className="max-h-44 divide-y divide-line overflow-y-auto rounded-lg border border-line">
        {services.map((service) => (
          <ServiceRow key={service.id} service={service} selected={selected} onChange={onChange} />
        ))}
      </div>
      {hasLocked && <p className="text-caption text-muted">{t('transfer.send.lockedNote')}</p>}
    </>
  );
}
