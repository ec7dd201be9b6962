// The version of each table that finds things in a service's page. Raise it with its table: the hub's kill rules name
// it. It stands apart so that asking for it does not load the tables.
export const SELECTOR_VERSIONS = { whatsapp: '2026-12-28', telegram: '2026-12-28' } as const;

/** Null for a service whose page is not automated. */
export const selectorVersionOf = (serviceType: string): string | null =>
  Object.hasOwn(SELECTOR_VERSIONS, serviceType)
    ? SELECTOR_VERSIONS[serviceType as keyof typeof SELECTOR_VERSIONS]
    : null;
