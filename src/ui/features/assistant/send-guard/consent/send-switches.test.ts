import { expect, onTestFinished, test } from 'vitest';
import type { SendGuardStatus } from '../../../../../shared/assistant/send-guard-status';
import type { ServiceInstance } from '../../../../../shared/services/service';
import { sendGuardResource } from '../../../../state/live-resources/send-guard-status';
import { useAppStore } from '../../../../state/store/app-store';
import { useConsentQueue } from './consent-queue';
import { watchSendPermissions } from './send-switches';

const service = (id: string, sends: string) =>
  ({
    id,
    type: id === 'telegram' ? id : 'whatsapp',
    ai: { read: true, send: sends.includes('ai') },
    web: { read: true, send: sends.includes('web') },
  }) as ServiceInstance;

test('asks once for each WhatsApp service without a consent whose sending is switched on', () => {
  const instances = [{ instanceId: 'consented', consent: { sendRisk: true } }];
  sendGuardResource.set({ available: true, instances } as unknown as SendGuardStatus);
  const show = (sends: Record<string, string>) =>
    useAppStore.setState({ services: Object.entries(sends).map(([id, on]) => service(id, on)) });
  show({ both: '', later: '', wasOn: 'ai', consented: '', telegram: '' });
  onTestFinished(watchSendPermissions());

  const others = { both: 'ai web', wasOn: 'ai', consented: 'ai', telegram: 'ai', added: 'ai' };
  show({ ...others, later: 'web' });
  show({ ...others, later: 'web ai' });
  expect(useConsentQueue.getState().requests).toEqual([
    { instanceId: 'both', kind: 'wa_send_risk', revert: 'both' },
    { instanceId: 'later', kind: 'wa_send_risk', revert: 'web' },
  ]);
});
