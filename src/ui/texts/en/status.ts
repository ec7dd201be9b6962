import type { status as twin } from '../id/status';

export const status: typeof twin = {
  idle: 'Not loaded',
  loading: 'Loading…',
  ready: 'Ready',
  error: 'Failed to load',
  hibernated: 'Sleeping',
  notLoggedIn: 'Signed out',
  disabled: 'Disabled',
  proxyError: 'Proxy/VPN not connected',
  transferMove: 'Being moved',
  transferCopy: 'Being copied',
  serviceLocked: 'Locked',
};
