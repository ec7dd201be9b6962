import type { appearance as appearanceTwin, settings as settingsTwin } from '../id/settings';

export const settings: typeof settingsTwin = {
  groups: {
    account: 'Account',
    app: 'App',
    services: 'Services',
    security: 'Privacy & network',
    data: 'Data & AI',
    about: 'Halvana',
  },
  tabs: {
    account: 'Account',
    team: 'Team',
    liveView: 'Live View',
    general: 'General',
    appearance: 'Appearance',
    notifications: 'Notifications',
    calls: 'Calls & devices',
    services: 'Services',
    workspaces: 'Workspaces',
    privacy: 'Privacy & security',
    privacyScreen: 'Privacy Screen',
    network: 'Network',
    sync: 'Sync & backup',
    transfer: 'Session transfer',
    ai: 'AI',
    sendGuard: 'Automated sending',
    updates: 'Updates',
    about: 'About',
  },
  ai: {
    takeOver: 'Take over here',
    unpaired: 'Device unpaired',
  },
};

export const appearance: typeof appearanceTwin = {
  themeSystem: 'Follow system',
  themeDark: 'Dark',
  themeLight: 'Light',
  accents: {
    violet: 'Violet',
    blue: 'Blue',
    cyan: 'Teal',
    emerald: 'Green',
    amber: 'Orange',
    rose: 'Rose',
  },
};
