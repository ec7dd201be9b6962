// Calls and devices for the played core and for tests of the screens.
import type { NamedMediaDevice } from '../../shared/services/media-permission';
import type { CallsStatus, CallView } from '../../shared/sharing/call-status';

/**
 * The two ids have no default, so a caller must give them; everything else is an incoming voice
 * call that is ringing since the moment of the call to this function.
 */
export const sampleCall = (changes: Partial<CallView> & Pick<CallView, 'id' | 'instanceId'>): CallView => ({
  serviceType: 'whatsapp',
  serviceName: 'WhatsApp',
  state: 'ringing',
  kind: 'voice',
  direction: 'incoming',
  since: Date.now(),
  endedReason: null,
  caller: null,
  ...changes,
});

/**
 * The `instanceId`s are those of services in the everyday scene and must change with them. The
 * last call began 65 seconds before this module was loaded.
 */
export const CALLS: CallsStatus = {
  available: true,
  enabled: true,
  calls: [
    sampleCall({ id: 'call-0001', instanceId: 'whatsapp-000002', serviceName: 'WhatsApp Toko', caller: 'Ratna' }),
    sampleCall({ id: 'call-0002', instanceId: 'instagram-000004', serviceName: 'Instagram', kind: 'video' }),
    sampleCall({
      id: 'call-0003',
      instanceId: 'telegram-000003',
      serviceName: 'Telegram',
      state: 'active',
      since: Date.now() - 65_000,
    }),
  ],
};

/**
 * The headset appears once as input and once as output, so a label alone does not identify a
 * device.
 */
export const DEVICES: readonly NamedMediaDevice[] = [
  { kind: 'audioInput', label: 'Built-in microphone' },
  { kind: 'audioInput', label: 'USB headset' },
  { kind: 'audioOutput', label: 'USB headset' },
];
