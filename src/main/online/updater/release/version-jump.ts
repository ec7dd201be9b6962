// Refuses a release that is too far ahead: whoever could sign one must not leave everybody on a version for good.
const VERSION = /^(0|[1-9]\d{0,5})\.(0|[1-9]\d{0,5})\.(?:0|[1-9]\d{0,7})(?:-[A-Za-z0-9.-]{1,32})?$/;
const MINORS_AT_ONCE = 3;

export function isReasonableVersionJump(current: string, next: string): boolean {
  const [, ...from] = VERSION.exec(current) ?? [];
  const [, ...to] = VERSION.exec(next) ?? [];
  const [major = Number.NaN, minor = Number.NaN] = from.map(Number);
  const [nextMajor = Number.NaN, nextMinor = Number.NaN] = to.map(Number);
  if (major >= 1) return nextMajor <= major + 1;
  return nextMajor === 0 ? nextMinor <= minor + MINORS_AT_ONCE : major === 0 && nextMajor === 1 && nextMinor === 0;
}
