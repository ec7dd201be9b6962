// What optional features add to the inventory. A fault in one of them costs its own fields and nothing else.
import * as v from 'valibot';
import { attempt } from '../../../../shared/base/attempt';
import {
  InventoryAutomationSchema,
  type InventoryExtras,
  InventoryGuardSchema,
  type InventoryLiveView,
  InventoryLiveViewSchema,
  type InventoryService,
  type InventoryTeam,
} from '../../../../shared/online/inventory';
import type { UnreadUnit } from '../../../../shared/services/catalog';
import type { Logger } from '../../../base/logging/log';

/** A part is there only while both sides handle its feature. */
export type InventoryParts = {
  features: readonly string[];
  config?: Readonly<Record<string, number>>;
  unreadUnit?: (account: string) => UnreadUnit | null | undefined;
  team?: InventoryTeam;
  liveView?: { record: unknown; permission(account: string): unknown };
  sendGuard?: (account: string) => InventoryExtras;
  forwardsMessages?: boolean;
};

const LIVE_VIEW_OFF: InventoryLiveView = {
  enabled: false,
  pin_set: false,
  pin_locked_until: null,
  relay_only: false,
  allow_while_locked: false,
  codecs: [],
};

export function resolveLiveViewRecord(record: unknown): InventoryLiveView {
  const checked = v.safeParse(InventoryLiveViewSchema, record);
  return checked.success ? checked.output : LIVE_VIEW_OFF;
}

export const copyTeamRecord = ({ enabled, member_pins, member_pin_locks }: InventoryTeam): InventoryTeam => ({
  enabled,
  member_pins: [...member_pins],
  member_pin_locks: member_pin_locks.map(({ id, until }) => ({ id, until })),
});

export function addServiceExtras(entry: InventoryService, parts: InventoryParts, log: Logger): InventoryService {
  const { account } = entry;
  const ask = <Answer>(part?: (account: string) => Answer) =>
    attempt(
      () => part?.(account),
      () => undefined,
    );
  function checked<Value>(field: string, schema: v.GenericSchema<unknown, Value>, value: unknown) {
    if (value === undefined) return undefined;
    const result = v.safeParse(schema, value);
    if (result.success) return result.output;
    log.warn(`field ${field} inventory tidak sah dibuang`, { account });
    return undefined;
  }

  const mode = ask(parts.liveView?.permission);
  const unit = ask(parts.unreadUnit);
  const extras = ask(parts.sendGuard);
  const automation = checked('automation', InventoryAutomationSchema, extras?.automation);
  const guard = checked('guard', InventoryGuardSchema, extras?.guard);
  return {
    ...entry,
    ...(parts.liveView && { live_view: mode === 'view' || mode === 'control' ? mode : 'off' }),
    ...(unit && { unread_unit: unit }),
    ...(automation && { automation }),
    ...(guard && { guard }),
  };
}
