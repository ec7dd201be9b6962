// One command of the hub in the activity log.
import type { HubCommandType } from './command-types';

export type ActivityStatus = 'received' | 'running' | 'succeeded' | 'failed' | 'rejected';

/** Who gave a command. */
export type CommandGiver = {
  /** Absent for the assistant. */
  readonly origin?: 'ai' | 'web';
  /** The team member at the dashboard. */
  readonly actorId?: string | null;
};

export type ActivityEntry = CommandGiver & {
  /** Unique in the log: a later entry with the same id replaces the earlier one. */
  readonly commandId: string;
  readonly type: HubCommandType;
  readonly serviceId: string | null;
  readonly serviceType: string | null;
  /** In the language in use when the command arrived. */
  readonly summary: string;
  readonly status: ActivityStatus;
  readonly errorCode: string | null;
  readonly receivedAt: string;
  readonly finishedAt: string | null;
  /** The chat, masked. */
  readonly target?: string | null;
  readonly includeChats?: boolean;
  readonly scoped?: boolean;
};
