// What the executor is asked, and what it answers.
import type { AutomationDiag } from '../../../../shared/assistant/automation-diag';
import type { CommandOrigin } from '../../../../shared/assistant/hub-command';
import type { AiPermissions, ServiceInstance } from '../../../../shared/services/service';
import { resolveWebPermissions } from '../../../../shared/services/service-options';
import type { Refusal } from '../../automation/errors';
import type { SendGuardTicket } from '../../send-guard/send-ticket';

/** What a command does in the page. No message goes out without its ticket. */
export type PageWork =
  | { readonly type: 'unread.list' | 'conversation.read' }
  | { readonly type: 'message.send'; readonly sendGuard: SendGuardTicket };

export type ExecRequest = PageWork & {
  readonly commandId: string;
  /** The type of the service. */
  readonly service: string | null;
  /** The id of the service. */
  readonly account: string | null;
  readonly payload: unknown;
  /** By this computer's clock. */
  readonly deadline: number;
  readonly origin: CommandOrigin;
  /** The team member who gave the command. */
  readonly actorId?: string | null;
  /** Services that a lock closes to the assistant. */
  readonly excludeAccounts?: readonly string[];
  /** Told before anything of a message is typed. */
  readonly onTyping?: () => void;
  /** Why the command may no longer go on; null while it may. The user can change their mind at any moment. */
  readonly refusal?: () => Refusal | null;
};

export type SendRequest = Extract<ExecRequest, { type: 'message.send' }>;

export type ExecOutcome = ({ ok: true; result: unknown } | ({ ok: false } & Refusal)) & {
  diag?: AutomationDiag;
};

/** A command that names neither a type nor an id means every service. */
export const isNamedBy = (
  { service, account }: Pick<ExecRequest, 'service' | 'account'>,
  { id, type }: ServiceInstance,
) => (service === null || service === type) && (account === null || account === id);

export const permissionsOf = (service: ServiceInstance, origin: CommandOrigin): AiPermissions =>
  origin === 'web' ? resolveWebPermissions(service) : service.ai;
