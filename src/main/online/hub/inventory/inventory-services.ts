// Lists the services as the hub sees them: for the inventory, and as the answer to "service.list".
import type { AppInfo } from '../../../../shared/app/app-info';
import { attempt } from '../../../../shared/base/attempt';
import { printableLabel } from '../../../../shared/base/clean-text';
import type { InventoryService } from '../../../../shared/online/inventory';
import type { UnreadUnit } from '../../../../shared/services/catalog';
import type { ServiceRuntimeState } from '../../../../shared/services/runtime-state';
import type { ServiceInstance } from '../../../../shared/services/service';
import { resolveWebPermissions } from '../../../../shared/services/service-options';
import { clampUnread } from '../../../../shared/services/title-unread';
import type { Logger } from '../../../base/logging/log';
import { safeCapabilities } from '../frames/capabilities';
import { isHubNamed } from '../hub-named';

const NAME_MAX_CHARS = 128;

export type InventorySources = {
  registry: { list(): readonly ServiceInstance[] };
  runtime: { get(id: string): ServiceRuntimeState | null | undefined };
  executor: Parameters<typeof safeCapabilities>[0];
  appInfo: Pick<AppInfo, 'version' | 'platform' | 'arch'>;
  log: Logger;
  /** A lock closes this service to the assistant. */
  aiBlockedFor(id: string): boolean;
};

/**
 * `web`: the hub has a dashboard. `aiOnly`: only the assistant will see the list, so of a service that is closed to it
 * no more is told than that it exists.
 */
export function inventoryServices(
  { registry, runtime, executor, log, aiBlockedFor }: Omit<InventorySources, 'appInfo'>,
  max: number,
  web: boolean,
  aiOnly = !web,
): InventoryService[] {
  function inventoryEntry(service: ServiceInstance): InventoryService {
    const { id, type } = service;
    const isClosed = attempt(
      () => aiBlockedFor(id),
      () => true,
    );
    const isUsable = service.enabled && !(isClosed && aiOnly);
    const state = isUsable ? stateOf(runtime, id) : null;
    const capabilities: InventoryService['capabilities'] = isUsable ? [...safeCapabilities(executor, type, log)] : [];
    if (isUsable && web) capabilities.push('service.reload');
    return {
      service: type,
      account: id,
      name: printableLabel(service.name, NAME_MAX_CHARS) || type,
      logged_in: state?.loggedIn ?? null,
      unread: clampUnread(state?.unread ?? 0),
      capabilities,
      ai: { read: !isClosed && service.ai.read, send: !isClosed && service.ai.send },
      ...(web && { web: resolveWebPermissions(service) }),
    };
  }

  const services = attempt(
    () => registry.list(),
    (error) => void log.error('registry.list melempar error', { error }),
  );
  return (services ?? []).filter(isHubNamed).slice(0, max).map(inventoryEntry);
}

/** What the service's unread number counts, if that is known. */
export function inventoryUnreadUnit(
  { registry, runtime }: Pick<InventorySources, 'registry' | 'runtime'>,
  account: string,
): UnreadUnit | null {
  const unit = stateOf(runtime, account)?.unreadUnit;
  if (unit) return unit;
  const type = registry.list().find(({ id }) => id === account)?.type;
  return type === 'whatsapp' || type === 'whatsapp-business' ? 'chats' : null;
}

const stateOf = (runtime: InventorySources['runtime'], id: string) =>
  attempt(
    () => runtime.get(id),
    () => null,
  );
