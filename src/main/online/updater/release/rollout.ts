// Which installations a release reaches first, while its makers still watch it.
const UUID = /^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{4}([0-9a-f]{8})$/i;

/** The installation's place between 0 and 1, which never changes. Null: unknown. */
export function stagingFraction(stagingUserId: string): number | null {
  const [, last] = UUID.exec(stagingUserId) ?? [];
  return last === undefined ? null : Number.parseInt(last, 16) / (2 ** 32 - 1);
}

export function isWithinRollout(stagingUserId: string, percent: number): boolean {
  if (!Number.isFinite(percent) || percent <= 0) return false;
  return percent >= 100 || (stagingFraction(stagingUserId) ?? 1) < percent / 100;
}
