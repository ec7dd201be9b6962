// Leads to the service in which somebody calls. Only its own page can answer.
import type { CallView } from '../../../../shared/sharing/call-status';
import { toast } from '../../../logic/toasts/toast-queue';
import { getBridge } from '../../../state/bridge/bridge';
import { getCallsTranslator } from './calls-translator';

export const callServiceName = ({ serviceName }: Pick<CallView, 'serviceName'>) => serviceName || '—';

export async function openCall(call: CallView) {
  try {
    await getBridge().invoke('calls:open', call.instanceId);
  } catch (error) {
    toast.error(getCallsTranslator().t('banner.openFailed', { service: callServiceName(call) }), error);
  }
}
