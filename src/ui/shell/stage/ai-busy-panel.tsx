// While the assistant or the dashboard uses the page of a service, the user waits here.
import { Globe, Sparkles } from 'lucide-react';
import type { ServiceInstance } from '../../../shared/services/service';
import { ProgressRing } from '../../kit/controls/progress-ring';
import { StatePanel } from '../../kit/controls/state-panel';
import { ServiceIconTile } from '../../kit/icons/service-icon-tile';
import { aiBusyText } from '../../logic/model/service-status';
import { teamStatusResource } from '../../state/live-resources/team-status';
import { useAppStore } from '../../state/store/app-store';
import { useTranslator } from '../../texts/ui-translator';

export function AiBusyPanel({ service }: { service: ServiceInstance }) {
  const translator = useTranslator();
  const automation = useAppStore(({ states }) => states[service.id]?.aiBusy);
  teamStatusResource.use(({ data }) => data); // for the name of a member
  const Icon = automation?.origin === 'web' ? Globe : Sparkles;
  return (
    <StatePanel
      visual={
        <span aria-hidden className="relative inline-flex">
          <ServiceIconTile type={service.type} name={service.name} icon={service.iconDataUrl} size={56} />
          <ProgressRing value={null} size={84} stroke={2.5} className="absolute -inset-3.5 max-w-none" />
          <span className="absolute -right-2 -bottom-2 flex size-6 items-center justify-center rounded-full bg-accent-fill text-white ring-4 ring-canvas">
            <Icon className="size-3.5" />
          </span>
        </span>
      }
      title={aiBusyText(translator, automation ?? { type: 'unread.list' }, service.name)}
      body={translator.t('content.aiBusyBody')}
    />
  );
}
