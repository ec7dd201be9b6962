// All that the dispatcher stands on: the ports of the link to the hub, and the features around it.
import type { CommandType } from '../../../../shared/assistant/command-types';
import type { CommandActor, CommandOrigin } from '../../../../shared/assistant/hub-command';
import type { Lang } from '../../../../shared/base/language';
import type { Logger } from '../../../base/logging/log';
import type { Timers } from '../../../base/timing/timers';
import type { ServiceRegistry } from '../../../services/registry/registry';
import type { ActivityStore } from '../../activity/activity-store';
import type { SendGuard } from '../../send-guard/contract';
import type { DispatcherPorts } from '../contract';
import type { ExecOutcome, ExecRequest } from '../executor/exec-request';
import type { CommandJournal } from './command-journal';

export type TeamCommands = {
  /** Null when this member's commands are taken. */
  commandGate(actor: CommandActor): 'team_disabled' | null;
  /** Remembers who is behind a command while it runs. */
  sentBy?: {
    begin(commandId: string, origin: CommandOrigin, actor: CommandActor | null): void;
    end(commandId: string): void;
  };
};

export type DispatcherDeps = {
  ports: DispatcherPorts;
  journal: CommandJournal;
  activity: Pick<ActivityStore, 'get' | 'add' | 'update' | 'sweepStale' | 'flush'>;
  executor: {
    capabilities(serviceType: string): readonly CommandType[];
    execute(request: ExecRequest, signal: AbortSignal): Promise<ExecOutcome>;
  };
  registry: Pick<ServiceRegistry, 'get' | 'list'>;
  sendGuard: () => Pick<
    SendGuard,
    'preflight' | 'awaitsUser' | 'noteAbandoned' | 'readsAllowed' | 'observeIncoming'
  > | null;
  team: () => TeamCommands | null;
  /** Marks the journal's records of this run of the application. */
  sessionId: string;
  lang: () => Lang;
  now: () => number;
  timers: Timers;
  log: Logger;
};
