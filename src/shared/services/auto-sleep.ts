// How services fall asleep by themselves: after how long without use, and which have. The core acts on it, and the UI
// tells it to the user.

import { resolveAutoSleep, type Settings } from '../app/settings';
import type { ServiceRuntimeState } from './runtime-state';
import type { ServiceSleepPolicy } from './service-options';

const MINUTE_MS = 60_000;

export type SleepConfig = {
  /** For every service; null while that is switched off. */
  hibernateAfterMs: number | null;
  /** For services that sleep by their own choice or kind. */
  autoAfterMs: number;
  onDemandEnabled: boolean;
};
export type SleepHabit = { lifecycle: 'chat' | 'ondemand'; sleep: ServiceSleepPolicy };

/** `testDelayMs` stands in for every delay in development builds. */
export function resolveSleepConfig(
  settings: Pick<Settings, 'hibernation' | 'services'>,
  testDelayMs: number | null,
): SleepConfig {
  const { enabled, afterMinutes } = settings.hibernation;
  const { onDemand, minutes } = resolveAutoSleep(settings);
  return {
    hibernateAfterMs: enabled ? (testDelayMs ?? afterMinutes * MINUTE_MS) : null,
    autoAfterMs: testDelayMs ?? minutes * MINUTE_MS,
    onDemandEnabled: onDemand,
  };
}

export const sleepsByItself = ({ lifecycle, sleep }: SleepHabit, config: SleepConfig) =>
  sleep === 'auto' || (sleep !== 'never' && lifecycle === 'ondemand' && config.onDemandEnabled);

/** Null: never by itself. */
export function autoSleepAfterMs(service: SleepHabit, config: SleepConfig): number | null {
  if (service.sleep === 'never') return null;
  const delays = [config.hibernateAfterMs, sleepsByItself(service, config) ? config.autoAfterMs : null];
  const usable = delays.filter((delayMs) => delayMs !== null && delayMs > 0) as number[];
  return usable.length > 0 ? Math.min(...usable) : null;
}

/** Of a sleeping service: nobody put it to sleep on purpose, so it may wake as soon as somebody seems to want it. */
export const fellAsleepByItself = ({ sleepReason }: Pick<ServiceRuntimeState, 'sleepReason'>) =>
  sleepReason === 'idle' || sleepReason === 'memory';
