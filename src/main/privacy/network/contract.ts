// What the rest of the application may ask of the network profiles.
import type { createNetworkService } from './network-service';

export type NetworkService = ReturnType<typeof createNetworkService>;
