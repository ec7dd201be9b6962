// The frame in which this computer describes itself and its services to the hub.
import * as v from 'valibot';
import { SELECTOR_VERSION_PATTERN } from '../assistant/automation-policy';
import type { ServiceCapability } from '../assistant/command-types';
import { DateTimeSchema } from '../base/date-time';
import { matching } from '../base/schema-rules';
import type { UnreadUnit } from '../services/catalog';
import type { AiPermissions } from '../services/service';
import { LiveViewCodecListSchema } from '../sharing/live-view-values';
import type { LiveViewMode } from '../sharing/live-view-vocabulary';

export const InventoryAutomationSchema = v.strictObject({
  selectors: matching(SELECTOR_VERSION_PATTERN),
  maturity: v.picklist(['stable', 'beta']),
  health: v.picklist(['ok', 'degraded', 'failing', 'disabled']),
});
export type InventoryAutomation = v.InferOutput<typeof InventoryAutomationSchema>;

export const InventoryGuardSchema = v.pipe(
  v.strictObject({
    consent: v.boolean(),
    approve: v.boolean(),
    new_contacts: v.boolean(),
    paused_until: v.nullable(DateTimeSchema),
    pause_reason: v.nullable(v.picklist(['restricted', 'user'])),
  }),
  v.check(({ paused_until, pause_reason }) => (paused_until === null) === (pause_reason === null)),
);
export type InventoryGuard = v.InferOutput<typeof InventoryGuardSchema>;

/** What the send guard knows of one service. */
export type InventoryExtras = { automation?: InventoryAutomation; guard?: InventoryGuard };

export const InventoryLiveViewSchema = v.strictObject({
  enabled: v.boolean(),
  pin_set: v.boolean(),
  pin_locked_until: v.nullable(DateTimeSchema),
  relay_only: v.boolean(),
  allow_while_locked: v.boolean(),
  codecs: LiveViewCodecListSchema,
});
export type InventoryLiveView = v.InferOutput<typeof InventoryLiveViewSchema>;

export type InventoryTeam = {
  enabled: boolean;
  /** The members who have a PIN for the live view. */
  member_pins: readonly string[];
  member_pin_locks: readonly { id: string; until: string }[];
};

export type InventoryService = InventoryExtras & {
  /** Its type. */
  service: string;
  /** Its id. */
  account: string;
  name: string;
  logged_in: boolean | null;
  unread: number;
  capabilities: ServiceCapability[];
  ai: AiPermissions;
  web?: AiPermissions;
  live_view?: LiveViewMode | 'off';
  unread_unit?: UnreadUnit;
};

export type InventoryFrame = {
  v: 1;
  type: 'inventory';
  app: {
    version: string;
    platform: 'win32' | 'darwin' | 'linux';
    arch: string;
    features?: string[];
    /** The version of each topic of the remote configuration that is in force. */
    config?: Record<string, number>;
  };
  ai_paused: boolean;
  services: InventoryService[];
  web_control?: boolean;
  live_view?: InventoryLiveView;
  team?: InventoryTeam;
  /** Whether incoming messages are forwarded to the assistant. False also closes what was forwarded before. */
  forwards_messages?: boolean;
};
