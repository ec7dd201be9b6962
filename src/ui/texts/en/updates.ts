import type { updates as twin } from '../id/updates';

export const updates: typeof twin = {
  mandatory: {
    title: 'Update required',
    body: 'Version {current} is no longer supported to keep your account safe. Update to version {required} or newer to continue.',
    bodyNoVersion: 'This version of the app is no longer supported to keep your account safe. Update to continue.',
    manual: "Automatic updates aren't available in this version. Download the latest version from the Halvana website.",
    openDownloads: 'Open the downloads page',
    quit: 'Quit the app',
    error: 'The update failed: {error}',
    tooOld:
      'Version {version} from automatic updates is still below {required}, the minimum version for your account. Download the latest version from the website, or check again later.',
    notAvailable:
      "There's no new version on the update server yet. Try again in a while, or download the latest version from the website.",
    ready: 'The update is ready. Restart to install it.',
    downloading: 'Downloading the update… {progress}%',
    checking: 'Looking for the update…',
    install: 'Install & restart',
    download: 'Download the update',
    retry: 'Try again',
    checkAgain: 'Check again',
    dataSafe: 'Your services, logins, and settings stay intact after the update.',
  },
  pill: {
    ready: 'Version {version} is ready — Restart',
    downloading: 'Downloading {version} · {progress}%',
    available: 'Version {version} available',
    restartLabel: 'Install version {version} and restart the app',
    downloadingLabel: 'Downloading update {version}, {progress}%. Open Settings › Updates.',
    downloadingShort: '{progress}%',
    dismiss: 'Hide the update notice',
  },
  rejected: {
    banner: 'Update {version} rejected: {reason}',
    bannerBody:
      "The app is still safe and will try again automatically. Don't install update files from other sources; contact support if this keeps happening.",
    bannerBodyDownloads: 'The app is still safe to use. If this keeps happening, download it again from {page}.',
    settingsBody: "The app is still safe. Don't install update files from other sources.",
    settingsBodyDownloads: 'Still safe to use. If this repeats, download it again from {page}.',
    openDownloads: 'Open the downloads page',
    dismiss: 'Dismiss notice',
    reasons: {
      unsigned: 'the update is not signed',
      unknown_key: 'it was signed with an unknown key',
      revoked_key: 'its signing key has been revoked',
      bad_signature: 'the signature does not match',
      bad_manifest: 'its release data is damaged',
      mismatch: 'the file does not match the release data',
      channel: 'the release channel does not match',
      expired: 'its release data has expired',
      platform: 'it is not available for this system',
      version_jump: 'the version jump is not plausible',
      other: 'it failed the update security check',
    },
  },
  updated: {
    title: 'Halvana updated to {version}',
    body: 'From version {from}. Your services and logins are still here.',
    dismiss: 'Dismiss notice',
  },
  beta: {
    label: 'Join the beta',
    body: 'Get new versions early to try them out. Beta versions may be less stable.',
    leave:
      'Leaving the beta never downgrades: the app stays on this beta version until a higher stable version is released.',
    chip: 'Beta channel',
    joined: 'You joined the beta. Checking for updates…',
    left: 'You left the beta',
  },
  schedule: {
    lastChecked: 'Last checked {time}',
    never: 'Not checked since the app was opened',
    auto: 'Checked automatically about every hour, and when the PC becomes active again.',
    manual: 'Automatic checks are off. Check yourself with the button above.',
  },
};
