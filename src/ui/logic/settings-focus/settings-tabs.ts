// The tabs of the settings' sections, and on which of them each single setting lies, so that a search, a notice or a
// button can lead straight to it.
import type { SettingsSection } from './settings-sections';

/** The settings on it go by the name of their section, a dot and their own. */
type SettingsTab = { readonly id: string; readonly anchors: readonly string[] };

const tab = (id: string, ...anchors: string[]): SettingsTab => ({ id, anchors });

/** A section that is not here has no tabs. */
const TABS: Partial<Record<SettingsSection, readonly SettingsTab[]>> = {
  account: [tab('profile'), tab('web', 'webControl', 'webControl.toggle')],
  liveView: [
    tab('general', 'enabled', 'pin'),
    tab('services', 'newServicePermission'),
    tab('control', 'inputPolicy', 'allowWhileLocked'),
    tab('connection', 'relayOnly', 'lanDirect', 'compat'),
    tab('history'),
  ],
  general: [
    tab('general', 'language', 'launchAtStartup', 'startMinimized', 'closeToTray', 'restoreLast', 'downloads'),
    tab('system', 'globalShortcut', 'spellcheck', 'hardwareAcceleration'),
  ],
  appearance: [
    tab('theme', 'theme', 'accent'),
    tab('layout', 'density', 'compactSidebar', 'sidebarLabels', 'reduceMotion'),
  ],
  notifications: [tab('general', 'enabled', 'sound', 'preview', 'dnd', 'dndSchedule'), tab('services', 'perService')],
  calls: [
    tab('calls', 'detect', 'detect.enabled', 'web', 'web.notify', 'fullscreen', 'fullscreen.enabled'),
    tab('screenShare', 'screenShare', 'screenShare.enabled'),
    tab('devices', 'devices', 'permissions'),
  ],
  services: [tab('installed', 'list'), tab('memory', 'autoSleep', 'hibernation', 'clickWakes')],
  privacy: [
    tab(
      'lock',
      'lock',
      'autoSubmit',
      'biometric',
      'biometricAuto',
      'autoLock',
      'lockOnStart',
      'lockOnSystemLock',
      'hideContent',
      'allowAi',
    ),
    tab('services', 'lockScope', 'serviceLock', 'serviceRelock', 'unlockActive', 'serviceNotifications'),
    tab('adblock', 'adblock', 'trackers'),
    tab('privacy', 'webrtc', 'telemetry'),
  ],
  privacyScreen: [
    tab('general', 'enabled', 'shortcut', 'global', 'exitRequiresAuth', 'notifications', 'keepAiRunning'),
    tab('watchlist', 'watchlist', 'quote'),
  ],
  sync: [tab('sync', 'sync', 'auto', 'secrets'), tab('backup', 'backupExport', 'backupRestore')],
  transfer: [tab('devices', 'device', 'peers'), tab('history', 'history', 'how')],
  ai: [
    tab('connection', 'pair'),
    tab('permissions', 'permissions'),
    tab('data', 'forward', 'privacy'),
    tab('advanced', 'limits', 'notify'),
  ],
  about: [tab('about', 'report'), tab('licenses')],
};

export const settingsTabsOf = (section: SettingsSection): readonly string[] =>
  (TABS[section] ?? []).map(({ id }) => id);

/** `anchor` is for example "privacy.telemetry". Null for one that lies on no tab. */
export function settingsAnchorLocation(anchor: string): { section: SettingsSection; tab: string } | null {
  const dot = anchor.indexOf('.');
  const section = anchor.slice(0, dot) as SettingsSection;
  const found = Object.hasOwn(TABS, section)
    ? TABS[section]?.find(({ anchors }) => anchors.includes(anchor.slice(dot + 1)))
    : undefined;
  return found ? { section, tab: found.id } : null;
}
