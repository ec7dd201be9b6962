// What the stage shows in the place of a service that is on its way to another computer.
import { lazy } from 'react';

export const MovingScreen = lazy(async () => ({
  default: (await import('../../features/online/transfer/moving-screen')).MovingScreen,
}));
