import type { titlebar as twin } from '../id/titlebar';

export const titlebar: typeof twin = {
  search: 'Search services or commands…',
  dnd: 'Do Not Disturb',
  dndOn: 'Do Not Disturb is on — click to turn off',
  dndOff: 'Turn on Do Not Disturb',
  dndScheduled: 'Scheduled Do Not Disturb is active',
};
