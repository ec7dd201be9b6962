// What the app lock shows in a service's place.
import { lazy } from 'react';

export const ServiceLockScreen = lazy(async () => ({
  default: (await import('../../features/privacy/lock/service-lock-screen')).ServiceLockScreen,
}));
