import type { updates as twin } from '../id/updates';

export const updates: typeof twin = {
  mandatory: {
    title: 'Update required',
    body: 'Version {current} is no longer supported to keep your account safe. Update to version {required} or newer to continue.',
    bodyNoVersion: 'This version of the app is no longer supported to keep your account safe. Update to continue.',
    manual: "Automatic updates aren't available in this version. Download the latest version from the Halvana website.",
    openDownloads: 'Open the downloads page',
    quit: 'Quit the app',
    dataSafe: 'Your services, logins, and settings stay intact after the update.',
  },
};
