// Requests about calls, screen sharing and the devices they use.
import * as v from 'valibot';
import { matching } from '../../base/schema-rules';
import type { ListedMediaPermission, NamedMediaDevice, RevokeResult } from '../../services/media-permission';
import { InstanceIdSchema } from '../../services/service';
import {
  SCREEN_SHARE_ID_PATTERN,
  SCREEN_SHARE_SOURCE_KINDS,
  SCREEN_SHARE_TOKEN_PATTERN,
} from '../../sharing/call-contract';
import type { CallsStatus } from '../../sharing/call-status';
import type { ScreenShareStatus } from '../../sharing/screen-share';
import { idArg, noArguments, type RequestArguments } from './argument-rules';

export const ScreenShareIdSchema = matching(SCREEN_SHARE_ID_PATTERN);
export const ScreenShareTokenSchema = matching(SCREEN_SHARE_TOKEN_PATTERN);

export const callArguments = {
  'screenShare:status': noArguments,
  'screenShare:stop': v.strictTuple([
    // "all" would itself be too short for an id.
    v.union([v.literal('all'), ScreenShareIdSchema]),
    v.optional(v.strictObject({ force: v.optional(v.boolean()) })),
  ]),
  'calls:status': noArguments,
  'calls:open': idArg,
  'media:permissions:list': noArguments,
  'media:permissions:revoke': v.strictTuple([
    v.union([v.literal('all'), InstanceIdSchema]),
    v.picklist(['audio', 'video', 'all']),
    v.optional(v.strictObject({ reload: v.optional(v.boolean()) })),
  ]),
  /** Which devices the person has refused to the service since the start. */
  'media:permissions:refused': idArg,
  'media:permissions:askAgain': idArg,
  'media:devices:names': noArguments,
} satisfies RequestArguments<'screenShare' | 'calls' | 'media'>;

/** Served to the window that picks what to share, never to the main window. */
export const SCREEN_SHARE_PICKER_ARG_SCHEMAS = {
  'screenShare:sources': v.strictTuple([ScreenShareIdSchema, v.picklist(SCREEN_SHARE_SOURCE_KINDS)]),
  'screenShare:choose': v.strictTuple([
    v.strictObject({ requestId: ScreenShareIdSchema, token: ScreenShareTokenSchema }),
  ]),
  'screenShare:cancel': v.strictTuple([ScreenShareIdSchema]),
} as const;

export type CallAnswers = {
  'screenShare:status': ScreenShareStatus;
  'screenShare:stop': void;
  'calls:status': CallsStatus;
  'calls:open': void;
  'media:permissions:list': readonly ListedMediaPermission[];
  'media:permissions:revoke': RevokeResult;
  'media:permissions:refused': { readonly audio: boolean; readonly video: boolean };
  'media:permissions:askAgain': void;
  'media:devices:names': readonly NamedMediaDevice[];
};

export type CallEvents = {
  'screenShare:state': ScreenShareStatus;
  'calls:state': CallsStatus;
};
