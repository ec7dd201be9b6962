// How far the hub can be relied on for news of the configuration.
export type ConfigMode = 'off' | 'suspended' | 'live' | 'legacy' | 'recovering' | 'hub_down';

export type HubFacts = {
  isConnected: boolean;
  /** Its hello has promised hints. */
  isLive: boolean;
  /** Null while connected, and before its first status. */
  downSince: number | null;
};
export type ModeFacts = { hub: HubFacts; isSuspended: boolean; recoveringUntil: number; now: number };

export const HUB_DOWN_AFTER_MS = 30_000;

export function decideMode({ hub, isSuspended, recoveringUntil, now }: ModeFacts): ConfigMode {
  if (isSuspended) return 'suspended';
  if (hub.isConnected) return hub.isLive ? 'live' : 'legacy';
  if (now < recoveringUntil) return 'recovering';
  return hub.downSince !== null && now - hub.downSince >= HUB_DOWN_AFTER_MS ? 'hub_down' : 'legacy';
}

export const isLongPollMode = (mode: ConfigMode) => mode === 'suspended' || mode === 'recovering';
