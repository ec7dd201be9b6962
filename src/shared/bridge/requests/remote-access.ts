// Requests about what others may do here: viewers of live view, team members, and an assistant that sends messages.
import * as v from 'valibot';
import { LIVE_VIEW_INPUT_POLICIES } from '../../app/settings';
import {
  CONSENT_KINDS,
  CONSENT_TEXT_VERSION_PATTERN,
  CONSENT_TEXT_VERSIONS,
  SHA256_HEX_PATTERN,
} from '../../assistant/automation-policy';
import type { ConsentResult, GuardOptionsResult, SendGuardStatus } from '../../assistant/send-guard-status';
import { HUB_NAME_PATTERN } from '../../base/identifiers';
import { matching } from '../../base/schema-rules';
import { InstanceIdSchema, LIVE_VIEW_PERMISSIONS, type ServiceInstance } from '../../services/service';
import type { LiveViewHistoryEntry, LiveViewResult, LiveViewStatus } from '../../sharing/live-view-status';
import { LiveViewPinSchema, LiveViewSidSchema } from '../../sharing/live-view-values';
import type { TeamPinResult } from '../../sharing/team-contract';
import { TEAM_PANEL_VIEWS } from '../../sharing/team-contract';
import {
  idArg,
  LockSecretSchema,
  noArguments,
  oneBoolean,
  type RequestArguments,
  someOf,
  UuidSchema,
} from './argument-rules';

const permission = v.picklist(LIVE_VIEW_PERMISSIONS);

export const SendGuardRequestIdSchema = matching(/^[A-Za-z0-9_-]{8,64}$/);

export const TeamOpenRequestSchema = v.strictObject({
  teamId: UuidSchema,
  view: v.picklist(TEAM_PANEL_VIEWS),
  deviceId: v.optional(UuidSchema),
  account: v.optional(matching(HUB_NAME_PATTERN)),
  resumes: v.optional(v.boolean()),
});

export const remoteAccessArguments = {
  'liveView:status': noArguments,
  'liveView:history': noArguments,
  'liveView:clearHistory': noArguments,
  'liveView:setEnabled': v.strictTuple([
    v.boolean(),
    v.optional(v.strictObject({ pin: v.optional(LiveViewPinSchema), lockSecret: v.optional(LockSecretSchema) })),
  ]),
  /** The current PIN, then the new one. */
  'liveView:changePin': v.strictTuple([LiveViewPinSchema, LiveViewPinSchema]),
  'liveView:resetPin': v.strictTuple([LiveViewPinSchema, v.optional(LockSecretSchema)]),
  'liveView:setServicePermission': v.strictTuple([InstanceIdSchema, permission]),
  /** Only gives: taking every permission away is what the switch is for. */
  'liveView:setAllPermissions': v.strictTuple([v.picklist(['view', 'control'])]),
  'liveView:setOptions': v.strictTuple([
    someOf(
      v.partial(
        v.strictObject({
          allowWhileLocked: v.boolean(),
          relayOnly: v.boolean(),
          lanDirect: v.boolean(),
          compat: v.boolean(),
          inputPolicy: v.picklist(LIVE_VIEW_INPUT_POLICIES),
          newServicePermission: permission,
        }),
      ),
    ),
    v.optional(LockSecretSchema),
  ]),
  /** Without an id: every session. */
  'liveView:stop': v.strictTuple([v.optional(LiveViewSidSchema)]),
  'liveView:pauseRemote': v.strictTuple([LiveViewSidSchema, v.boolean()]),

  'team:status': noArguments,
  'team:closePanel': noArguments,
  'team:refresh': noArguments,
  'team:setEnabled': oneBoolean,
  /** The member, the member's new PIN, and the owner's own PIN as proof. */
  'team:setMemberPin': v.strictTuple([UuidSchema, LiveViewPinSchema, LiveViewPinSchema]),
  'team:clearMemberPin': v.strictTuple([UuidSchema]),
  'team:open': v.strictTuple([
    TeamOpenRequestSchema,
    v.optional(v.strictObject({ pin: v.optional(v.nullable(LockSecretSchema)), external: v.optional(v.boolean()) })),
  ]),

  'sendGuard:status': noArguments,
  'sendGuard:pause': idArg,
  'sendGuard:resume': idArg,
  'sendGuard:setOptions': v.strictTuple([
    InstanceIdSchema,
    someOf(v.partial(v.strictObject({ approve: v.boolean(), newContacts: v.boolean() }))),
  ]),
  'sendGuard:decide': v.strictTuple([SendGuardRequestIdSchema, v.picklist(['send', 'decline'])]),
  /** Records which text the user has agreed to, so it must be the text in force. */
  'sendGuard:consent': v.pipe(
    v.strictTuple([
      InstanceIdSchema,
      v.picklist(CONSENT_KINDS),
      v.strictObject({
        locale: v.picklist(['id', 'en']),
        textVersion: matching(CONSENT_TEXT_VERSION_PATTERN),
        textSha256: matching(SHA256_HEX_PATTERN),
      }),
    ]),
    v.check(
      ([, kind, { textVersion }]) => textVersion === CONSENT_TEXT_VERSIONS[kind],
      'versi teks persetujuan tidak berlaku',
    ),
  ),
} satisfies RequestArguments<'liveView' | 'team' | 'sendGuard'>;

export type RemoteAccessAnswers = {
  'liveView:status': LiveViewStatus;
  'liveView:history': LiveViewHistoryEntry[];
  'liveView:clearHistory': void;
  'liveView:setEnabled': LiveViewResult;
  'liveView:changePin': LiveViewResult;
  'liveView:resetPin': LiveViewResult;
  'liveView:setServicePermission': ServiceInstance;
  'liveView:setAllPermissions': { changed: number };
  'liveView:setOptions': LiveViewResult;
  'liveView:stop': void;
  'liveView:pauseRemote': void;

  'team:status': unknown;
  'team:closePanel': void;
  'team:refresh': void;
  'team:setEnabled': unknown;
  'team:setMemberPin': TeamPinResult;
  'team:clearMemberPin': unknown;
  'team:open': void;

  'sendGuard:status': SendGuardStatus;
  'sendGuard:pause': void;
  'sendGuard:resume': void;
  'sendGuard:setOptions': GuardOptionsResult;
  'sendGuard:decide': void;
  'sendGuard:consent': ConsentResult;
};

export type RemoteAccessEvents = {
  'liveView:changed': LiveViewStatus;
  /** The page then asks for the status. */
  'team:changed': void;
  'sendGuard:changed': SendGuardStatus;
};
