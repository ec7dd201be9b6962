// Switching sending on for a WhatsApp service asks for the consent; without it, sending goes off again.
import { sendGuardFamily } from '../../../../../shared/assistant/automation-policy';
import type { ServiceInstance } from '../../../../../shared/services/service';
import { resolveWebPermissions } from '../../../../../shared/services/service-options';
import { updateService } from '../../../../logic/actions/services';
import { toast } from '../../../../logic/toasts/toast-queue';
import { sendGuardResource } from '../../../../state/live-resources/send-guard-status';
import { useAppStore } from '../../../../state/store/app-store';
import { getTranslator } from '../../../../texts/ui-translator';
import { findInstance } from '../guard-status';
import { type ConsentRequest, endConsent, queueConsent } from './consent-queue';

function resolveSwitchedOn(before: ServiceInstance, now: ServiceInstance): ConsentRequest['revert'] {
  const isAi = now.ai.send && !before.ai.send;
  const isWeb = resolveWebPermissions(now).send && !resolveWebPermissions(before).send;
  if (isAi) return isWeb ? 'both' : 'ai';
  return isWeb ? 'web' : undefined;
}

async function askForConsent(instanceId: string, revert: NonNullable<ConsentRequest['revert']>) {
  if (!sendGuardResource.get().data) await sendGuardResource.refresh();
  const status = sendGuardResource.get().data;
  if (status?.available && !findInstance(status, instanceId)?.consent.sendRisk) {
    queueConsent({ instanceId, kind: 'wa_send_risk', revert });
  }
}

export const watchSendPermissions = () =>
  useAppStore.subscribe(({ services }, earlier) => {
    if (services === earlier.services) return;
    for (const service of services.filter(({ type }) => sendGuardFamily(type) === 'whatsapp')) {
      const before = earlier.services.find(({ id }) => id === service.id);
      const revert = before && resolveSwitchedOn(before, service);
      if (revert) void askForConsent(service.id, revert);
    }
  });

export async function declineConsent(request: ConsentRequest) {
  const { instanceId, revert } = request;
  endConsent(request);
  const service = useAppStore.getState().services.find(({ id }) => id === instanceId);
  if (!service || !revert) return;

  const web = resolveWebPermissions(service);
  const patch = {
    ...(revert !== 'web' && service.ai.send && { ai: { ...service.ai, send: false } }),
    ...(revert !== 'ai' && web.send && { web: { ...web, send: false } }),
  };
  if (Object.keys(patch).length === 0 || !(await updateService(instanceId, patch))) return;
  const title = getTranslator().t('sendguard.consent.reverted', { name: service.name });
  toast.info(title, { id: `sendguard-reverted-${instanceId}` });
}
