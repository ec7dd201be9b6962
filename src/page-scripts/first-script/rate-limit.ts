/** Answers whether one more is still fine: at most `max` in any `windowMs`. */
export function createRateLimit(max: number, windowMs: number, now = () => performance.now()) {
  const times: number[] = [];
  return (): boolean => {
    const time = now();
    while (times[0] !== undefined && times[0] <= time - windowMs) times.shift();
    return times.length < max && times.push(time) > 0;
  };
}
