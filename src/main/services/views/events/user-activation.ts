// Whether a person has just used a page. Only then may it open windows, leave its hosts or fill the screen.
import type { InputTimes } from '../service-view';

export const ACTIVATION_WINDOW_MS = 5_000;

/** A time in the future does not count: the clock was set back since. */
export const isRecent = (at: number | null, now: number, windowMs = ACTIVATION_WINDOW_MS) =>
  at !== null && at <= now && now - at <= windowMs;

/** The last gesture that still speaks for the page: one from before it left the service's hosts does not. */
export function gestureOf({ gestureAt, activationFloor }: InputTimes, now: number): number | null {
  if (gestureAt === null || activationFloor === null || activationFloor > now) return gestureAt;
  return gestureAt > activationFloor ? gestureAt : null;
}

/** A remote viewer's input is the newest; `localAt` is the local input that would count instead. */
export const isRemoteNewest = (
  remoteAt: number | null,
  localAt: number | null,
  now: number,
  windowMs = ACTIVATION_WINDOW_MS,
) => isRecent(remoteAt, now, windowMs) && (localAt === null || localAt <= remoteAt!);
