// The sections of the settings sheet, in the order of its navigation, and the other names by which screens, links and
// searches may ask for one.
export const SETTINGS_GROUPS = [
  { id: 'account', sections: ['account', 'team', 'liveView'] },
  { id: 'app', sections: ['general', 'appearance', 'notifications', 'calls'] },
  { id: 'services', sections: ['services', 'workspaces'] },
  { id: 'security', sections: ['privacy', 'privacyScreen', 'network'] },
  { id: 'data', sections: ['sync', 'transfer', 'ai', 'sendGuard'] },
  { id: 'about', sections: ['updates', 'about'] },
] as const;

export type SettingsSection = (typeof SETTINGS_GROUPS)[number]['sections'][number];
export const SETTINGS_SECTIONS: readonly SettingsSection[] = SETTINGS_GROUPS.flatMap(({ sections }) => [...sections]);

// A map, since a record would also know "constructor".
const SECTION_BY_NAME: ReadonlyMap<string, SettingsSection> = new Map<string, SettingsSection>([
  ...SETTINGS_SECTIONS.map((section) => [section, section] as const),
  ['akun', 'account'],
  ['webControl', 'account'],
  ['security', 'privacy'],
  ['lock', 'privacy'],
  ['adblock', 'privacy'],
  ['webrtc', 'privacy'],
  ['privacy-screen', 'privacyScreen'],
  ['proxy', 'network'],
  ['vpn', 'network'],
  ['backup', 'sync'],
  ['theme', 'appearance'],
  ['workspace', 'workspaces'],
  ['session-transfer', 'transfer'],
  ['sessionTransfer', 'transfer'],
  ['live-view', 'liveView'],
  ['liveview', 'liveView'],
  ['send-guard', 'sendGuard'],
  ['sendguard', 'sendGuard'],
  ['tim', 'team'],
  ['team-access', 'team'],
  ['teamAccess', 'team'],
  ['panggilan', 'calls'],
  ['perangkat', 'calls'],
  ['devices', 'calls'],
  ['screen-share', 'calls'],
  ['screenShare', 'calls'],
]);

/** Anything unknown leads to the general section. */
export const resolveSettingsSection = (name?: string | null): SettingsSection =>
  SECTION_BY_NAME.get(name ?? '') ?? 'general';
