import type { account as twin } from '../id/account';

export const account: typeof twin = {
  announce: {
    signedIn: 'Signed in as {email}',
    memoryOnly:
      'Your sign-in isn’t saved because the system keyring isn’t available; you’ll need to sign in again each time you open the app.',
  },
  signOutCascade: {
    one: '{count} additional HV Chat account will also be signed out. Chat history stays on this PC.',
    other: '{count} additional HV Chat accounts will also be signed out. Chat history stays on this PC.',
  },
};
