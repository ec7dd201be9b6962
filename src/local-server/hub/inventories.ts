// What each connected desktop says of itself and its services.
import * as v from 'valibot';
import { SERVICE_CAPABILITIES } from '../../shared/assistant/command-types';
import { createEvent } from '../../shared/base/event';
import type { Frame } from '../frame/frame';
import { label, listOf, ServiceName, Time, text, UnreadCount, Uuid, whole } from '../frame/rules';
import type { Link } from './link';
import type { Links } from './links';

// A newer desktop may say more of a service than this server knows. Only that is left out, never the service.
const Permissions = v.object({ read: v.boolean(), send: v.boolean() });

const ServiceRule = v.object({
  service: ServiceName,
  account: ServiceName,
  name: label(128),
  logged_in: v.nullable(v.boolean()),
  unread: UnreadCount,
  capabilities: v.pipe(
    v.array(v.string()),
    v.transform((names) => SERVICE_CAPABILITIES.filter((known) => names.includes(known))),
  ),
  ai: Permissions,
  web: v.optional(Permissions),
  live_view: v.fallback(v.optional(v.picklist(['off', 'view', 'control'])), undefined),
  unread_unit: v.fallback(v.optional(v.picklist(['chats', 'messages'])), undefined),
  guard: v.optional(v.object({ paused_until: v.nullable(Time) })),
});

const InventoryRule = v.object({
  app: v.object({
    version: label(32),
    platform: v.picklist(['win32', 'darwin', 'linux']),
    arch: label(16),
    features: v.optional(listOf(text(1, 64), 64)),
    config: v.optional(v.record(v.string(), whole(1, Number.MAX_SAFE_INTEGER))),
  }),
  ai_paused: v.boolean(),
  services: v.array(v.unknown()),
  web_control: v.optional(v.boolean()),
  forwards_messages: v.optional(v.boolean()),
  live_view: v.optional(
    v.looseObject({ enabled: v.boolean(), pin_set: v.optional(v.boolean()), pin_locked_until: v.nullish(Time) }),
  ),
  team: v.optional(
    v.object({
      enabled: v.boolean(),
      member_pins: v.optional(v.array(Uuid), []),
      member_pin_locks: v.optional(v.array(v.object({ id: Uuid, until: Time })), []),
    }),
  ),
});

export type InventoryService = v.InferOutput<typeof ServiceRule>;
export type Inventory = Omit<v.InferOutput<typeof InventoryRule>, 'services'> & { services: InventoryService[] };

/** What is switched off is listed all the same, but can do nothing. */
export const isSwitchedOn = ({ capabilities }: InventoryService) => capabilities.length > 0;

export type Inventories = ReturnType<typeof createInventories>;

export function createInventories({ onError }: Frame, links: Links) {
  const inventories = new WeakMap<Link, Inventory>();
  const changed = createEvent<Link>(onError);
  const learned = createEvent<{ link: Link; feature: string }>(onError);

  const handles = (link: Link, feature: string) => inventories.get(link)?.app.features?.includes(feature) ?? false;

  links.announce('inventory');
  links.announce('web_control'); // without it a desktop does not say which frames it handles
  links.serve({
    type: 'inventory',
    rule: InventoryRule,
    maxBytes: 65_536,
    take(link, frame) {
      const services: InventoryService[] = [];
      const rejected: Array<{ index: number; reason: string }> = [];
      for (const [index, entry] of frame.services.entries()) {
        const checked = v.safeParse(ServiceRule, entry);
        if (!checked.success) rejected.push({ index, reason: `not valid: ${v.getDotPath(checked.issues[0])}` });
        else if (services.length >= links.limits.max_inventory_services) rejected.push({ index, reason: 'too many' });
        else services.push(checked.output);
      }
      const newFeatures = frame.app.features?.filter((feature) => !handles(link, feature)) ?? [];
      inventories.set(link, { ...frame, services });
      link.send({ type: 'inventory_ack', status: 'accepted', accepted: services.length, rejected });
      for (const feature of newFeatures) learned.emit({ link, feature });
      changed.emit(link);
    },
  });

  return Object.freeze({
    /** Null while the device is not connected, and until its first inventory. */
    of(deviceId: string) {
      const link = links.of(deviceId);
      return (link && inventories.get(link)) ?? null;
    },
    /** The later kinds of frames go only to a desktop that names their feature. */
    handles,
    /** Calls back for each link, as soon as its desktop names the feature. */
    onHandles: (feature: string, listener: (link: Link) => void) =>
      learned.on((news) => news.feature === feature && listener(news.link)),
    onChange: changed.on,
  });
}
