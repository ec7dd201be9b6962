// The methods about this device, its connection and the account's other devices.
import { ignoreRefusal, invalidArgument } from '../engine-error';
import type { Parts } from '../engine-parts';
import { codeIn } from '../identity/link-code';
import type { Methods } from './methods';

function requireCode(params: { code?: string; qr?: string }) {
  const code = codeIn(params);
  if (!code) throw invalidArgument('code');
  return code;
}

export function deviceMethods({ store, relay, own, linkOffer, devices, outbox, steps, online }: Parts) {
  async function register(label: string, isReset: boolean) {
    const deviceId = await steps.run(() => own.register(label, isReset));
    // With its key packages at the relay, others can reach it as soon as it is told that it is in.
    await online(() => {}).catch(ignoreRefusal);
    return deviceId;
  }

  return {
    'network.setProxy': ({ proxy }) => relay.setProxy(proxy),
    'network.nudge': () => relay.nudge(),
    'status.read': () => ({
      connected: relay.state === 'connected',
      connecting: relay.state === 'connecting',
      outbox: outbox.waitingMessages().length,
      enrolled: own.get() !== null,
      holds_aik: Boolean(own.get()?.identity),
      storage_warning: store.wasJournalSetAside ? 'wal_quarantined' : null,
    }),

    'enroll.first': async ({ label }) => ({ device_id: await register(label, false) }),
    'identity.reset': async ({ label }) => ({ device_id: await register(label, true) }),
    'link.startNew': ({ label }) => steps.run(() => linkOffer.start(label)),
    'link.cancel': async () => ({ cancelled: await steps.run(linkOffer.cancel) }),
    async 'link.preview'(params) {
      const { deviceId, label, deviceKey, expiresAt } = await online(() => devices.readOffer(requireCode(params)));
      return { device_id: deviceId, label, sig_pub: deviceKey, expires_at_ms: expiresAt };
    },
    'link.approve'(params) {
      devices.requireIdentity();
      return online(() => devices.approve(requireCode(params), params.sig_pub));
    },

    'devices.read': () => ({ devices: devices.read() }),
    'devices.revoke'({ device_id }) {
      devices.requireIdentity();
      return online(() => devices.revoke(device_id));
    },
    'devices.ackAdded': ({ ids }) => devices.acknowledge(ids),
  } satisfies Partial<Methods>;
}
