// Which network route stands where two setups meet. Without a route a service would show this computer's real address.

/** The other setup names none, so the one that is here stays. */
export const isRouteKept = (own: unknown, theirs: unknown) => typeof own === 'string' && theirs === null;
