import type { privacy as twin } from '../id/privacy';

export const privacy: typeof twin = {
  tabs: { privacy: 'Privacy' },
};
