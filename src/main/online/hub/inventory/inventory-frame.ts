// Puts the inventory together. Frames are compared as text, so the fields always stand in the same order.
import { printableLabel } from '../../../../shared/base/clean-text';
import { jsonBytes } from '../../../../shared/base/schema-rules';
import type { InventoryFrame } from '../../../../shared/online/inventory';
import { addServiceExtras, copyTeamRecord, type InventoryParts, resolveLiveViewRecord } from './inventory-parts';
import { type InventorySources, inventoryServices } from './inventory-services';

const MAX_FRAME_BYTES = 65_536;

/** `dropped`: so many services at the end of the list did not fit. */
export type BuiltInventory = { frame: InventoryFrame; dropped: number };

export function buildInventoryFrame(
  sources: InventorySources,
  maxServices: number,
  paused: boolean,
  web: { supported: boolean; webControl: boolean },
  parts: InventoryParts,
): BuiltInventory {
  const { version, platform, arch } = sources.appInfo;
  const hasDashboard = web.supported && web.webControl;
  const listed = paused && !hasDashboard ? [] : inventoryServices(sources, maxServices, web.supported, !hasDashboard);

  const frame: InventoryFrame = {
    v: 1,
    type: 'inventory',
    app: {
      version: printableLabel(version, 32) || '0.0.0',
      platform,
      arch: printableLabel(arch, 16) || 'unknown',
      ...(web.supported && { features: [...parts.features] }),
      ...(parts.config && { config: { ...parts.config } }),
    },
    ai_paused: paused,
    services: listed.map((entry) => addServiceExtras(entry, parts, sources.log)),
    ...(web.supported && { web_control: web.webControl }),
    ...(parts.liveView && { live_view: resolveLiveViewRecord(parts.liveView.record) }),
    ...(parts.team && { team: copyTeamRecord(parts.team) }),
    ...(parts.forwardsMessages !== undefined && { forwards_messages: parts.forwardsMessages }),
  };

  let bytes = jsonBytes(frame);
  while (bytes > MAX_FRAME_BYTES && frame.services.length > 0) bytes -= jsonBytes(frame.services.pop()) + ','.length;
  return { frame, dropped: listed.length - frame.services.length };
}
