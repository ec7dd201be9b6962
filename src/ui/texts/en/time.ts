import type { time as twin } from '../id/time';

export const time: typeof twin = {
  justNow: 'just now',
  soon: 'in a moment',
  inSeconds: 'in {n} s',
  seconds: '{s} s',
  minutes: '{m} min',
  minutesSeconds: '{m} min {s} s',
};
