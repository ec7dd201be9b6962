// Live view as a core might tell of it.
import type { LiveViewSessionInfo, LiveViewStatus } from '../../shared/sharing/live-view-status';

/**
 * Switched off but ready to be switched on: available, without a PIN, a lock or a reason against
 * it. Spread it and change single fields for other situations.
 */
export const LIVE_VIEW_OFF: LiveViewStatus = {
  available: true,
  enabled: false,
  pinSet: false,
  pinLockedUntil: null,
  disabledReason: null,
  webControl: true,
  hubSupported: true,
  allowWhileLocked: false,
  relayOnly: false,
  sessions: [],
  inputPolicy: 'shared',
  lanDirect: true,
  compat: false,
  newServicePermission: 'off',
};

/**
 * Times are reckoned at each call: started 90 seconds ago, ending in an hour. The `sid` is fixed,
 * so a list of several sessions must give each its own.
 */
export const sampleSession = (facts: Partial<LiveViewSessionInfo> = {}): LiveViewSessionInfo => ({
  sid: '00000000-0000-4000-8000-000000000001',
  account: 'whatsapp-a1b2c3',
  serviceType: 'whatsapp',
  serviceName: 'WhatsApp',
  mode: 'control',
  state: 'authorized',
  viewer: { uaFamily: 'Firefox', os: 'Android', country: 'ID', newBrowser: false },
  startedAt: new Date(Date.now() - 90_000).toISOString(),
  expiresAt: new Date(Date.now() + 3_600_000).toISOString(),
  video: 'live',
  input: 'on',
  neutralReason: null,
  path: 'p2p',
  sas: '042917',
  capture: { w: 1_280, h: 800, fps: 30 },
  codec: 'vp9',
  hw: false,
  pair: 'lan',
  remotePaused: false,
  ...facts,
});
