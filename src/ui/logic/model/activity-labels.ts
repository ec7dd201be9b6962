// What the activity log calls commands, their states and their failures.

import type { ActivityEntry, ActivityStatus } from '../../../shared/assistant/activity-entry';
import type { CommandType } from '../../../shared/assistant/command-types';
import type { Dictionary } from '../../texts/id/dictionary';
import type { Translator } from '../../texts/translator';

type AppTranslator = Translator<Dictionary>;

const TYPE_KEYS: ReadonlyMap<string, keyof Dictionary['activity']['type']> = new Map([
  ['message.send', 'messageSend'],
  ['conversation.read', 'conversationRead'],
  ['unread.list', 'unreadList'],
  ['service.list', 'serviceList'],
  ['service.reload', 'serviceReload'],
  ['app.lock', 'appLock'],
  ['ai.set_paused', 'aiSetPaused'],
  ['app.status', 'appStatus'],
  ['app.update', 'updateApp'],
]);

const CAPABILITY_KEYS: Record<CommandType, keyof Dictionary['capability']> = {
  'message.send': 'messageSend',
  'conversation.read': 'conversationRead',
  'unread.list': 'unreadList',
  'service.list': 'serviceList',
};

/** A type that this version does not know shows its own name. */
export function activityTypeLabel({ t }: AppTranslator, type: string): string {
  const key = TYPE_KEYS.get(type);
  return key ? t(`activity.type.${key}`) : type;
}

export const capabilityLabel = ({ t }: AppTranslator, type: CommandType) => t(`capability.${CAPABILITY_KEYS[type]}`);

export const activityStatusLabel = ({ t }: AppTranslator, status: ActivityStatus) => t(`activity.status.${status}`);

/** The code comes from the core, which may know more of them than the dictionary. */
export function activityErrorText({ t }: AppTranslator, code: string | null | undefined): string | null {
  if (!code) return null;
  const keys = [`activity.errors.${code}`, `sendguard.activity.${code}`] as const;
  for (const key of keys) {
    const text = t(key as 'activity.errors.failed');
    if (text !== key) return text;
  }
  return code;
}

export type ActivityTab = 'all' | 'active' | 'succeeded' | 'failed' | 'rejected';

export function filterActivity(entries: readonly ActivityEntry[], tab: ActivityTab): readonly ActivityEntry[] {
  if (tab === 'all') return entries;
  const isWanted = (status: ActivityStatus) =>
    tab === 'active' ? status === 'received' || status === 'running' : status === tab;
  return entries.filter(({ status }) => isWanted(status));
}

export function countActivityToday(entries: readonly ActivityEntry[], now: number): number {
  const midnight = new Date(now).setHours(0, 0, 0, 0);
  return entries.filter(({ receivedAt }) => Date.parse(receivedAt) >= midnight).length;
}
