// All that the dispatcher stands on: the ports of the link to the hub, and the features around it.
import type { CommandType } from '../../../../shared/assistant/command-types';
import type { Lang } from '../../../../shared/base/language';
import type { Logger } from '../../../base/logging/log';
import type { Timers } from '../../../base/timing/timers';
import type { DispatcherPorts } from '../../../online/hub/remote-commands';
import type { ServiceRegistry } from '../../../services/registry/registry';
import type { TeamService } from '../../../sharing/team/contract';
import type { ActivityStore } from '../../activity/activity-store';
import type { SendGuard } from '../../send-guard/contract';
import type { ExecOutcome, ExecRequest } from '../executor/exec-request';
import type { CommandJournal } from './command-journal';

export type DispatcherDeps = {
  ports: DispatcherPorts;
  journal: CommandJournal;
  activity: Pick<ActivityStore, 'get' | 'add' | 'update' | 'sweepStale' | 'flush'>;
  executor: {
    capabilities(serviceType: string): readonly CommandType[];
    execute(request: ExecRequest, signal: AbortSignal): Promise<ExecOutcome>;
  };
  registry: Pick<ServiceRegistry, 'get' | 'list'>;
  sendGuard: () => Pick<SendGuard, 'preflight' | 'awaitsUser' | 'noteAbandoned' | 'readsAllowed' | 'observeIncoming'>;
  team: () => Pick<TeamService, 'commandGate' | 'sentBy'>;
  /** Marks the journal's records of this run of the application. */
  sessionId: string;
  lang: () => Lang;
  now: () => number;
  timers: Timers;
  log: Logger;
};
