// Whether the user has silenced a service for a while.
export const isSnoozed = ({ snoozeUntil }: { readonly snoozeUntil?: string | null }, now: number): boolean =>
  Date.parse(snoozeUntil ?? '') > now;
