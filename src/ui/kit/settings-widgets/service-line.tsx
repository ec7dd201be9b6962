// A service in a list of the settings: its icon, its name and what is set for it.
import { Settings2 } from 'lucide-react';
import type { ReactNode } from 'react';
import type { ServiceInstance } from '../../../shared/services/service';
import { openServiceSettings } from '../../logic/dialogs/dialog-store';
import { useTranslator } from '../../texts/ui-translator';
import { Button } from '../controls/button';
import { ServiceIconTile } from '../icons/service-icon-tile';

export type ServiceLineProps = {
  service: ServiceInstance;
  /** Under the name. */
  details?: ReactNode;
  /** At the end of the line. */
  children?: ReactNode;
};

export const ServiceLine = ({ service: { type, name, iconDataUrl }, details, children }: ServiceLineProps) => (
  <div className="flex min-h-14 items-center gap-3 px-4 py-2">
    <ServiceIconTile type={type} name={name} icon={iconDataUrl} size={32} />
    <div className="min-w-0 flex-1">
      <p className="truncate font-medium text-body-sm">{name}</p>
      {details}
    </div>
    {children}
  </div>
);

/** Leads to the settings of this one service. */
export function ConfigureButton({ service: { id, name }, tab }: { service: ServiceInstance; tab?: string }) {
  const { t } = useTranslator();
  const label = t('settings.services.configure');
  return (
    <Button size="sm" aria-label={`${label} · ${name}`} onClick={() => openServiceSettings(id, tab)}>
      <Settings2 aria-hidden />
      <span className="max-sm:hidden">{label}</span>
    </Button>
  );
}
