// Requests about the application itself: its window, settings, updates and diagnostics.
import * as v from 'valibot';
import { SettingsPatchSchema } from '../../app/settings';
import { APP_VERSION_PATTERN } from '../../base/identifiers';
import { matching } from '../../base/schema-rules';
import { noArguments, oneBoolean, type RequestArguments, text } from './argument-rules';

export const AppVersionSchema = matching(APP_VERSION_PATTERN);

export const applicationArguments = {
  'app:info': noArguments,
  'app:quit': noArguments,
  'app:relaunch': noArguments,
  'app:openExternal': v.strictTuple([text(1, 4_096)]),

  'window:minimize': noArguments,
  'window:toggleMaximize': noArguments,
  'window:close': noArguments,
  'window:isMaximized': noArguments,
  'window:isShown': noArguments,
  'window:isSeen': noArguments,

  'settings:get': noArguments,
  'settings:update': v.strictTuple([SettingsPatchSchema]),

  'system:metrics': noArguments,

  'updates:status': noArguments,
  'updates:check': noArguments,
  'updates:install': noArguments,
  'updates:markSeen': v.strictTuple([AppVersionSchema]),
  'updates:remoteRespond': v.strictTuple([v.picklist(['install', 'later', 'cancel'])]),

  'diagnostics:status': noArguments,
  'diagnostics:openLogs': noArguments,
  'diagnostics:setEnabled': oneBoolean,
  'diagnostics:exportReport': v.strictTuple([
    v.strictObject({ includeMinidumps: v.boolean(), includeChatMinidumps: v.optional(v.boolean()) }),
  ]),
} satisfies RequestArguments<'app' | 'window' | 'settings' | 'system' | 'updates' | 'diagnostics'>;
