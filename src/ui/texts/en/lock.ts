import type { lock as twin } from '../id/lock';

export const lock: typeof twin = {
  problemToast: 'App lock is off because its file is damaged — set it up again.',
  problemAction: 'Set up again',
  checking: 'Checking the lock status…',
  checkingBody: 'The app’s content stays hidden until the lock status is known.',
  notConfigured: 'App lock isn’t set up yet',
  notConfiguredBody: 'Set a PIN or password first in Settings → Privacy & security.',
  setUp: 'Set up',
  lockNow: 'Lock now',
  lockFailed: 'Couldn’t lock the app',
  service: { error: 'The service can’t be opened right now.' },
  now: {
    services: 'Lock selected services',
    servicesLocked: { one: '{count} service locked', other: '{count} services locked' },
    servicesNone: 'No open services to lock',
  },
};
