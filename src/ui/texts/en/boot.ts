import type { boot as twin } from '../id/boot';

export const boot: typeof twin = {
  loading: 'Getting your workspace ready…',
  fatalTitle: 'The interface can’t reach the app',
  fatalBody:
    'The secure bridge between the interface and the app is unavailable. Try restarting Halvana. If it keeps happening, reinstall the app.',
  partialFailure: 'Some data failed to load. A few details may be missing.',
  crashTitle: 'Something went wrong in this view',
  crashBody: 'The error has been logged. Reload the view to continue.',
  reloadUi: 'Reload view',
  chunkFailed: 'This part of the interface failed to load.',
  crashBodyUnsent: 'Reload the view to continue.',
  crashReloading: 'Reloading the view…',
};
