// All that the executor stands on, and what its commands share while one of them runs.
import type { Page } from '../../../../host/api';
import type { Lang } from '../../../../shared/base/language';
import type { ServiceInstance } from '../../../../shared/services/service';
import type { Logger } from '../../../base/logging/log';
import type { Timers } from '../../../base/timing/timers';
import type { ServiceRegistry } from '../../../services/registry/registry';
import type { ServiceRuntime } from '../../../services/registry/runtime';
import type { Automation } from '../../../services/views/leases/automation';
import type { TeamService } from '../../../sharing/team/contract';
import type { ServiceAdapter } from '../../automation/adapter';
import type { DraftSafe, HeldDraft } from '../../automation/composer/draft-safe';
import type { DiagRecorder } from '../../automation/diag-recorder';
import type { PageDriver } from '../../automation/page-driver';
import type { SendGuard } from '../../send-guard/contract';
import type { ExecRequest } from './exec-request';

/** By the exact type of a service. An adapter's code is loaded when it is first needed. */
export type AdapterTable = ReadonlyMap<string, () => Promise<ServiceAdapter>>;

export type ExecutorDeps = {
  registry: Pick<ServiceRegistry, 'get' | 'list'>;
  runtime: Pick<ServiceRuntime, 'get'>;
  views: {
    automation: Pick<Automation, 'withLease' | 'acquireAutomation'>;
    pageOf(id: string): Page | null;
    active(): string | null;
    isInUse(id: string): boolean;
  };
  homeUrl: (service: ServiceInstance) => string;
  adapters: AdapterTable;
  createDriver: (page: Page, serviceId: string) => PageDriver;
  sendGuard: () => Pick<
    SendGuard,
    'readsAllowed' | 'observeIncoming' | 'noteChatName' | 'reportRestriction' | 'recordAutomation'
  >;
  /** Team access remembers who has sent which bubble. */
  sentBy: () => Pick<NonNullable<TeamService['sentBy']>, 'lookup' | 'record'> | null;
  draftSafe: Pick<DraftSafe, 'keep' | 'forget' | 'find'>;
  /** A command has ended, and could not give this back. */
  onDraftLeft: (draft: HeldDraft) => void;
  lang: () => Lang;
  now: () => number;
  timers: Timers;
  log: Logger;
};

export type CommandRun = {
  readonly request: ExecRequest;
  readonly signal: AbortSignal;
  readonly deadline: number;
  /** The message may have left, however the command ends. */
  isMaybeSent: boolean;
  /** Goes into the outcome. */
  diag: DiagRecorder | null;
  /** Set once the command has reached this service's page: its outcome then tells how healthy the automation is. */
  automated: ServiceInstance | null;
};
