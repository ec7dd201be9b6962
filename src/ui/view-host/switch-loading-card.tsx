// Says which service is being loaded when a switch takes longer.
import { serviceAction } from '../actions/services';
import { ServiceIconTile } from '../icons/service-icon-tile';
import { Button } from '../kit/button';
import { Spinner } from '../kit/spinner';
import { useAppStore } from '../store/app-store';
import { useTranslator } from '../texts/ui-translator';

export type SwitchLoadingCardProps = {
  serviceId: string;
  /** It takes much longer than usual. */
  slow: boolean;
  /** To be called after the service was told to reload. */
  onReloaded: () => void;
};

export function SwitchLoadingCard({ serviceId, slow, onReloaded }: SwitchLoadingCardProps) {
  const { t } = useTranslator();
  const service = useAppStore(({ services }) => services.find(({ id }) => id === serviceId));
  if (!service) return null;

  async function reload() {
    await serviceAction('services:reload', serviceId);
    onReloaded();
  }

  return (
    <div
      role="status"
      className="flex w-70 flex-col items-center gap-3 rounded-xl bg-raised px-6 py-6 text-center shadow-dialog"
    >
      <ServiceIconTile type={service.type} name={service.name} icon={service.iconDataUrl} size={56} />
      <p className="flex max-w-full items-center gap-2 text-body-sm">
        <Spinner className="text-accent-text" />
        <span className="truncate font-medium">{service.name}</span>
      </p>
      {slow && (
        <Button size="sm" onClick={reload}>
          {t('common.retry')}
        </Button>
      )}
    </div>
  );
}
