// Requests about the application itself: its window, settings, updates and diagnostics.
import * as v from 'valibot';
import type { AppInfo } from '../../app/app-info';
import type { DiagnosticsStatus } from '../../app/diagnostics-status';
import type { Settings } from '../../app/settings';
import { SettingsPatchSchema } from '../../app/settings';
import type { SystemMetrics } from '../../app/system-metrics';
import { APP_VERSION_PATTERN } from '../../base/identifiers';
import { matching } from '../../base/schema-rules';
import type { UpdateStatus } from '../../online/update-status';
import type { ShortcutCommand } from '../keyboard-commands';
import type { ToastMessage } from '../ui-messages';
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

export type ApplicationAnswers = {
  'app:info': AppInfo;
  'app:quit': void;
  'app:relaunch': void;
  'app:openExternal': void;

  'window:minimize': void;
  'window:toggleMaximize': void;
  'window:close': void;
  'window:isMaximized': boolean;
  'window:isShown': boolean;
  'window:isSeen': boolean;

  'settings:get': Settings;
  'settings:update': Settings;

  'system:metrics': SystemMetrics;

  'updates:status': UpdateStatus;
  'updates:check': UpdateStatus;
  'updates:install': void;
  'updates:markSeen': UpdateStatus;
  'updates:remoteRespond': UpdateStatus;

  'diagnostics:status': DiagnosticsStatus;
  'diagnostics:setEnabled': DiagnosticsStatus;
  'diagnostics:openLogs': void;
  'diagnostics:exportReport': { readonly dir: string };
};

export type ApplicationEvents = {
  shortcut: ShortcutCommand;
  toast: ToastMessage;
  'window:maximizedChanged': boolean;
  'window:shownChanged': boolean;
  'window:seenChanged': boolean;
  'settings:changed': Settings;
  'updates:statusChanged': UpdateStatus;
  'ui:openUpdates': unknown;
  'diagnostics:changed': DiagnosticsStatus;
};
