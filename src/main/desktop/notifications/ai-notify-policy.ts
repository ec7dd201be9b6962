// Tells the user what the assistant or the dashboard did while nobody was looking at the window, and when the assistant
// lost its link.
import { isDndActive } from '../../../shared/app/quiet-hours';
import type { ActivityEntry, CommandGiver } from '../../../shared/assistant/activity-entry';
import { createEndings } from '../../../shared/base/endings';
import type { Unsubscribe } from '../../../shared/base/event';
import type { Lang } from '../../../shared/base/language';
import type { HubConnection } from '../../../shared/online/hub-status';
import type { SettingsService } from '../../base/settings/settings-service';
import { type TextKey, t } from '../../base/texts/texts';
import type { Timers } from '../../base/timing/timers';
import type { SystemNotificationOptions } from './system-notice';

const SAME_SERVICE_READ_MS = 60_000;
const MAX_REMEMBERED = 500;

type Told = Pick<ActivityEntry, 'type' | 'status' | 'target'>;

/** Null for what the user need not know. */
export function resolveActivityText({ type, status, target }: Told): TextKey | null {
  if (type === 'message.send' && status === 'succeeded') return target ? 'ai.notify.sent' : 'ai.notify.sentNoTarget';
  if (type === 'message.send' && status === 'failed') {
    return target ? 'ai.notify.sendFailed' : 'ai.notify.sendFailedNoTarget';
  }
  if (type !== 'conversation.read' || status !== 'succeeded') return null;
  return target ? 'ai.notify.read' : 'ai.notify.readNoTarget';
}

const LOST_LINK: Partial<Record<HubConnection, TextKey>> = {
  revoked: 'ai.notify.revoked',
  replaced: 'ai.notify.replaced',
};

export type AiNotifyPolicyDeps = {
  hub: { status(): { readonly connection: HubConnection }; onChange(listener: () => void): Unsubscribe };
  /** Tells of each new state of a command. */
  activity: { onEntry(listener: (entry: ActivityEntry) => void): Unsubscribe };
  settings: Pick<SettingsService, 'get'>;
  lang: () => Lang;
  timers: Pick<Timers, 'monotonicMs'>;
  /** The time of day in milliseconds. */
  now: () => number;
  /** The window is on the screen and has the focus. */
  isWindowInUse: () => boolean;
  /** The application is locked and hides what notifications say. */
  isContentHidden: () => boolean;
  serviceName: (id: string | null, type: string | null) => string;
  /** Null for one who is not known here. */
  memberName: (id: string) => string | null;
  showSystem: (notice: SystemNotificationOptions) => void;
  /** Shows the activity log, at this command if there is one. */
  openActivity: (commandId: string | null) => void;
};

export type AiNotifyPolicy = ReturnType<typeof createAiNotifyPolicy>;

export function createAiNotifyPolicy(deps: AiNotifyPolicyDeps) {
  const { hub, activity, settings, lang, timers, isWindowInUse } = deps;
  const undo = createEndings();
  const readAt = new Map<string, number>();
  const told = new Set<string>();
  let lastConnection: HubConnection | null = null;

  const isWanted = () => settings.get().ai.notifyOnCommand && !isWindowInUse();

  function nameGiver({ origin, actorId }: CommandGiver): string {
    if (origin !== 'web') return 'AI';
    const member = actorId && !deps.isContentHidden() ? deps.memberName(actorId) : null;
    return member ?? t(lang(), 'ai.notify.dashboard');
  }

  function show(body: string, commandId: string | null, titleKey: TextKey = 'ai.notify.title') {
    deps.showSystem({
      category: 'ai',
      title: t(lang(), titleKey),
      body,
      privateBody: body,
      isSilent: isDndActive(settings.get().doNotDisturb, new Date(deps.now())),
      onClick: () => deps.openActivity(commandId),
    });
  }

  /** The assistant reads on and on, so the first time tells enough. */
  function wasJustRead({ serviceId, serviceType, actorId, origin = 'ai' }: ActivityEntry): boolean {
    const reading = [actorId ?? origin, serviceId ?? serviceType].join(' ');
    const last = readAt.get(reading);
    if (last !== undefined && timers.monotonicMs() - last < SAME_SERVICE_READ_MS) return true;
    readAt.set(reading, timers.monotonicMs());
    return false;
  }

  function onActivity(entry: ActivityEntry) {
    if (!isWanted()) return;
    const { commandId, type, status, serviceId, serviceType } = entry;
    const target = deps.isContentHidden() ? null : entry.target;
    const text = resolveActivityText({ type, status, target });
    if (!text || (type === 'conversation.read' && wasJustRead(entry))) return;

    const key = `${commandId}|${status}`;
    if (told.has(key)) return;
    told.add(key);
    for (const oldest of told) {
      if (told.size <= MAX_REMEMBERED) break;
      told.delete(oldest);
    }
    const service = deps.serviceName(serviceId, serviceType);
    const body = t(lang(), text, { who: nameGiver(entry), service, target: target ?? '' });
    show(body, commandId, entry.origin === 'web' ? 'ai.notify.webTitle' : 'ai.notify.title');
  }

  function onHubStatus() {
    const { connection } = hub.status();
    const text = connection === lastConnection ? undefined : LOST_LINK[connection];
    lastConnection = connection;
    if (text && isWanted()) show(t(lang(), text), null);
  }

  return Object.freeze({
    start() {
      lastConnection = hub.status().connection;
      undo.add(hub.onChange(onHubStatus), activity.onEntry(onActivity));
    },
    stop: undo.endAll,
  });
}
