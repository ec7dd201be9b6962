// All that a page may find different as a service, with the answer that it gets there. Anything else is a fault.

/** The application decides about permissions itself, and refuses what it has no rule for. */
const INTENDED = {
  'notification permission': 'granted',
  'permission notifications': 'granted',
  'notification of a service worker': '["granted","shown"]',
  'permission accelerometer': 'denied',
  'permission background-sync': 'denied',
  'permission idle-detection': 'denied',
  'permission local-fonts': 'denied',
  'permission midi': 'denied',
  'permission screen-wake-lock': 'denied',
  'permission window-management': 'denied',
  'permission persistent-storage': 'granted',
  'lasting storage': 'true',
  'pointer lock': 'fails: SecurityError',
  'wake lock': 'fails: NotAllowedError',
};

/** The browser answers so in every embedded page, and asks nobody. Copy buttons and cookies work all the same. */
const OF_EMBEDDED_PAGES = {
  'permission clipboard-write': 'prompt',
  'permission storage-access': 'prompt',
  'frame of another site > request > sec-fetch-storage-access': 'none',
  'keyboard layout': 'undefined',
  // It offers them, but refuses each use: so pages do not find them, and take the usual dialogs.
  'has showDirectoryPicker': undefined,
  'has showOpenFilePicker': undefined,
  'has showSaveFilePicker': undefined,
};

export const KNOWN_DIFFERENCES = { ...INTENDED, ...OF_EMBEDDED_PAGES };
