// All services that a user can add by picking them, in the order in which they are offered.
import type { PublicCatalogEntry, ServiceDefinition } from '../../../shared/services/catalog';
import { AI } from './entries/ai';
import { BUSINESS } from './entries/business';
import { COMMERCE } from './entries/commerce';
import { EMAIL } from './entries/email';
import { MESSAGING } from './entries/messaging';
import { OTHER } from './entries/other';
import { SOCIAL } from './entries/social';
import { WORK } from './entries/work';

export const CATALOG: readonly ServiceDefinition[] = Object.freeze(
  [MESSAGING, SOCIAL, BUSINESS, COMMERCE, EMAIL, WORK, AI, OTHER].flat(),
);

const definitionById: ReadonlyMap<string, ServiceDefinition> = new Map(CATALOG.map((entry) => [entry.id, entry]));

/** Absent for a type that this version of the application does not know. */
export const getDefinition = (type: string): ServiceDefinition | undefined => definitionById.get(type);

/** What the UI may know: hosts, reading strategies and permissions stay in the core. */
export const publicCatalog = (): PublicCatalogEntry[] =>
  CATALOG.map(({ allowedHosts, userAgent, unread, loginDetector, permissions, ...entry }) => entry);

export type ServiceCatalog = {
  getDefinition: typeof getDefinition;
  publicCatalog: typeof publicCatalog;
};
