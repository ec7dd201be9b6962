// The tabs of a service's settings, in their order. tab-panels.tsx holds what is on each.
export const SERVICE_SETTINGS_TABS = [
  'general',
  'notifications',
  'network',
  'privacy',
  'appearance',
  'ai',
  'danger',
] as const;
export type ServiceSettingsTab = (typeof SERVICE_SETTINGS_TABS)[number];

/** Opens the general tab with the cursor in the address. */
export const ADDRESS_PLACE = 'url';

const isTab = (place: string): place is ServiceSettingsTab =>
  (SERVICE_SETTINGS_TABS as readonly string[]).includes(place);

export const resolveServiceSettingsTab = (place: string): ServiceSettingsTab => (isTab(place) ? place : 'general');
