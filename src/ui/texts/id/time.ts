// Short texts of countdowns and durations.
export const time = {
  justNow: 'baru saja',
  soon: 'sebentar lagi',
  inSeconds: 'dalam {n} dtk',
  seconds: '{s} dtk',
  minutes: '{m} mnt',
  minutesSeconds: '{m} mnt {s} dtk',
};
