// One command of the hub in the activity log.
import type { HubCommandType } from './command-types';

export type ActivityStatus = 'received' | 'running' | 'succeeded' | 'failed' | 'rejected';

export type ActivityEntry = {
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
  /** Absent for the assistant. */
  readonly origin?: 'ai' | 'web';
  /** The team member who gave the command. */
  readonly actorId?: string | null;
};
