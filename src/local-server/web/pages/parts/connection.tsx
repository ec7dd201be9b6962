// Whether a computer, or the server itself, can be reached.
import { Callout } from '../../../../ui/kit/controls/callout';
import { StatusDot } from '../../../../ui/kit/settings-widgets/status-dot';
import { texts } from '../texts/texts';

export const Connection = ({ isOnline }: { isOnline: boolean }) => (
  <span className="inline-flex items-center gap-1.5 text-muted">
    <StatusDot tone={isOnline ? 'success' : 'muted'} />
    {isOnline ? texts.common.online : texts.common.offline}
  </span>
);

export const ServerLost = () => <Callout live tone="warning" title={texts.refusals.unreachable} />;
