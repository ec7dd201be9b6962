import type { find as findTwin, homebar as homebarTwin, topbar as topbarTwin } from '../id/topbar';

export const topbar: typeof topbarTwin = {
  back: 'Back',
  forward: 'Forward',
  reload: 'Reload',
  home: 'Service home page',
  mute: 'Mute notifications',
  unmute: 'Turn notifications on',
  aiRead: 'Read',
  aiSend: 'Send',
  aiChip: 'AI: {permission}',
  aiChipOn: 'AI allowed: {permission}. Click to change.',
  aiChipUnsupported: 'AI allowed: {permission}, but this service doesn’t support it yet. Click to change.',
  settings: 'Service settings',
  toolbar: 'Service controls',
  offHost: 'This page is from {host}, not {name}.',
  offHostWarn: 'Don’t enter a password unless you’re sure.',
  offHostBack: 'Back to {name}',
  offHostOpen: 'Open in browser',
  heldBack: 'This page wants to go to {host}.',
  popup: 'Window from',
  heldBackHere: 'Open here',
  find: 'Find in page',
  proxyChip: 'Proxy',
  vpnChip: 'VPN',
  networkTip: 'Connected through {name}. Click to change.',
  networkErrorTip: 'Profile {name} isn’t connected. Click to check it.',
  adblockChip: 'Ads blocked',
  adblockTip: 'Ad & tracker blocker on',
  adblockTipCount: {
    one: 'Blocker on · {count} request blocked',
    other: 'Blocker on · {count} requests blocked',
  },
};

export const homebar: typeof homebarTwin = {
  title: 'Home',
  workspace: '{name} workspace',
};

export const find: typeof findTwin = {
  placeholder: 'Find in {name}…',
  label: 'Find in {name}',
  next: 'Next result',
  previous: 'Previous result',
  matchCase: 'Match case',
  close: 'Close search',
  count: '{current} of {total}',
  none: 'No results',
};
