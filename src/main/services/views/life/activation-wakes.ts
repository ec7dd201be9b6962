// Whether showing a service also opens its view. One that the user put to sleep stays asleep, unless clicks wake all.
import { fellAsleepByItself } from '../../../../shared/services/auto-sleep';
import type { ServiceRuntimeState } from '../../../../shared/services/runtime-state';

export type ActivationFacts = {
  runtime: Pick<ServiceRuntimeState, 'status' | 'sleepReason'> | undefined;
  clickWakes: boolean;
};

export const activationWakes = ({ runtime, clickWakes }: ActivationFacts) =>
  runtime?.status !== 'hibernated' || clickWakes || fellAsleepByItself(runtime);
