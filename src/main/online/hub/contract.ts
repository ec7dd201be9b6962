// What the rest of the application may ask of the link to the hub.
import type { createHubClient } from './hub-client';

export type HubClient = ReturnType<typeof createHubClient>;
