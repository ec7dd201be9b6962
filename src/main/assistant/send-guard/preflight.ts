// All that a message goes through before it gets its ticket: the checks, the user's approval, the pause between sends.
import { sendGuardFamily, type WhatsAppPolicy } from '../../../shared/assistant/automation-policy';
import { isRecord } from '../../../shared/base/identifiers';
import type { Lang } from '../../../shared/base/language';
import { resolveServiceGuard } from '../../../shared/services/service-options';
import type { Logger } from '../../base/logging/log';
import type { ApprovalOutcome, MessageToApprove } from './approvals';
import { resolveHumanDelayMs } from './checks/human-delay';
import type { Send } from './checks/pre-checks';
import { reject } from './checks/rejections';
import type { GuardedService } from './guarded-service';
import type { GuardCommand, SendGuardRejection, SendGuardTicket, SendOrigin } from './send-ticket';

export type PreflightDeps = {
  findService: (id: string) => GuardedService | undefined;
  checkPre: (send: Send) => SendGuardRejection | null;
  askApproval: (message: MessageToApprove, signal: AbortSignal) => Promise<ApprovalOutcome>;
  tickets: { expire(): void; issue(send: Send, policy: WhatsAppPolicy, pendingUntil: number): SendGuardTicket };
  policy: () => WhatsAppPolicy;
  lastSendAt: (id: string) => number | null;
  delayScale: number;
  random: () => number;
  sleep: (ms: number, signal: AbortSignal) => Promise<void>;
  lang: () => Lang;
  now: () => number;
  log: Logger;
};

function textField(payload: unknown, name: string): string {
  const value = isRecord(payload) ? payload[name] : null;
  return typeof value === 'string' ? value : '';
}

export function createPreflight(deps: PreflightDeps) {
  const { findService, checkPre, askApproval, tickets, policy, delayScale, random, sleep, lang, now, log } = deps;

  async function awaitApproval(command: GuardCommand, service: GuardedService, signal: AbortSignal) {
    const { payload, command_id: commandId } = command;
    const commandEndsAt = Date.parse(command.expires_at);
    const [to, text] = [textField(payload, 'to'), textField(payload, 'text')];
    const message = { commandId, service, to, text, commandEndsAt };
    const outcome = await askApproval(message, signal);
    log.info('persetujuan kirim selesai', { commandId, id: service.id, outcome });
    if (outcome === 'send') return null;
    const code = outcome === 'decline' ? 'approval_declined' : 'approval_timeout';
    return reject(lang(), code, 'approval', `rej.${code}`);
  }

  async function waitForTurn(command: GuardCommand, { instanceId, origin }: Send, signal: AbortSignal) {
    const service = findService(instanceId);
    if (origin === 'ai' && service && resolveServiceGuard(service).approve) {
      const rejection = await awaitApproval(command, service, signal);
      if (rejection) return rejection;
    }
    // The assistant and the dashboard wait side by side: whoever comes second keeps its distance to the first.
    let lastSendAt: number | null;
    do {
      lastSendAt = deps.lastSendAt(instanceId);
      const facts = { lastSendAt, policy: policy(), draw: random(), scale: delayScale, now: now() };
      const delayMs = resolveHumanDelayMs(facts);
      if (delayMs > 0) await sleep(delayMs, signal);
    } while (deps.lastSendAt(instanceId) !== lastSendAt);
    return null;
  }

  return async function preflight(command: GuardCommand, origin: SendOrigin, signal: AbortSignal) {
    const instanceId = command.account ?? '';
    const serviceType = findService(instanceId)?.type ?? command.service ?? '';
    const send = { commandId: command.command_id, instanceId, serviceType, origin };
    tickets.expire();

    let rejection = checkPre(send);
    if (!rejection && sendGuardFamily(serviceType) === 'whatsapp') {
      // Nothing is awaited between the last check and the ticket: two commands cannot take the same last place.
      rejection = (await waitForTurn(command, send, signal)) ?? checkPre(send);
    }
    if (rejection) {
      log.debug('kirim ditolak', {
        commandId: send.commandId,
        id: instanceId,
        reason: rejection.code,
        check: rejection.check,
      });
      return rejection;
    }
    signal.throwIfAborted();
    return tickets.issue(send, policy(), Date.parse(command.expires_at));
  };
}
