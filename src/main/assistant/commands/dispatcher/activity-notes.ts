// Tells the activity log how each command stands.
import type { ActivityStatus } from '../../../../shared/assistant/activity-entry';
import { isHubCommandType } from '../../../../shared/assistant/command-types';
import type { HubCommand } from '../../../../shared/assistant/hub-command';
import { isInFlight } from '../../activity/activity-store';
import { activityText } from '../../activity/activity-texts';
import { activityFields, summarizeCommand } from '../../activity/summary';
import { type FinalStatus, memberOf } from './command-job';
import type { DispatcherDeps } from './dispatcher-deps';

export type ActivityNotes = ReturnType<typeof createActivityNotes>;

export function createActivityNotes({ activity, registry, lang, now }: DispatcherDeps) {
  const nowIso = () => new Date(now()).toISOString();

  const end = (commandId: string, status: FinalStatus, errorCode: string | null) =>
    activity.update(commandId, { status, errorCode, finishedAt: nowIso() });

  return Object.freeze({
    /** With an error code the command has ended already. What only reads the application's status is not logged. */
    add(command: HubCommand, receivedAt: string, status: ActivityStatus, errorCode: string | null = null) {
      const { commandId, type, account } = command;
      if (!isHubCommandType(type) || type === 'app.status') return;
      const service = account === null ? undefined : registry.get(account);
      const member = memberOf(command);
      activity.add({
        commandId,
        type,
        serviceId: account,
        serviceType: service?.type ?? command.service,
        summary: summarizeCommand(command, service, lang()),
        status,
        errorCode,
        receivedAt,
        finishedAt: errorCode === null ? null : nowIso(),
        ...activityFields(command),
        ...(command.origin === 'web' && { origin: 'web' }),
        ...(member && { actorId: member.id }),
      });
    },
    start(commandId: string, areChatsWithheld: boolean) {
      const entry = activity.get(commandId);
      if (!entry) return;
      const note = areChatsWithheld ? activityText(lang(), 'act.chatsWithheld') : '';
      activity.update(commandId, { status: 'running', summary: entry.summary + note });
    },
    end,
    endIfInFlight(commandId: string, status: FinalStatus, errorCode: string) {
      const entry = activity.get(commandId);
      if (entry && isInFlight(entry)) end(commandId, status, errorCode);
    },
  });
}
