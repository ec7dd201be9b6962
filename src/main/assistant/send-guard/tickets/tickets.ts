// The open tickets. One that is pending counts in the limits from memory; once claimed, its slot on the disk does.
// So the limits hold while several commands are under way, and across a crash.
import {
  sendGuardFamily,
  WHATSAPP_POLICY_DEFAULTS,
  type WhatsAppPolicy,
} from '../../../../shared/assistant/automation-policy';
import { INSTANCE_ID_PATTERN } from '../../../../shared/base/identifiers';
import type { Lang } from '../../../../shared/base/language';
import type { Logger } from '../../../base/logging/log';
import { checkChat, checkNewContact } from '../checks/page-checks';
import type { Send } from '../checks/pre-checks';
import { reject } from '../checks/rejections';
import { pruneLedger } from '../ledger/ledger';
import type { LedgerStore } from '../ledger/ledger-store';
import type { Pauses } from '../pauses';
import type { SendGuardExec, SendGuardRejection, SendGuardTicket, SentMessage } from '../send-ticket';
import { addSlot, countSlot, removeSlot, type Slot, type SlotContent } from './slots';

const CLAIMED_TTL_MS = 10 * 60_000;

const contentOf = ({ chatRef, text, newContact }: SentMessage): SlotContent => ({
  chat: { refs: [chatRef], domLastIn: null },
  text,
  newContact,
});

type TicketRecord = {
  readonly send: Send;
  /** The checks in the page keep to the policy under which the ticket was issued. */
  readonly policy: WhatsAppPolicy;
  readonly pendingAt: number;
  /** When its command ends: until then it may wait for the service's page. */
  readonly pendingUntil: number;
  slot: Slot | null;
  isDone: boolean;
};

export type TicketsDeps = {
  store: Pick<LedgerStore, 'get' | 'save'>;
  checkPre: (send: Send) => SendGuardRejection | null;
  checkStanding: (send: Send) => SendGuardRejection | null;
  allowsNewContacts: (id: string) => boolean;
  pauses: Pick<Pauses, 'restrict' | 'noteInvalidNumber' | 'noteValidNumber'>;
  onCommitted: (id: string) => void;
  onChatSeen: (id: string, refs: readonly string[]) => void;
  announceChange: () => void;
  delayScale: number;
  lang: () => Lang;
  now: () => number;
  log: Logger;
};

export function createTickets(deps: TicketsDeps) {
  const {
    store,
    checkPre,
    checkStanding,
    allowsNewContacts,
    pauses,
    onCommitted,
    onChatSeen,
    announceChange,
    delayScale,
  } = deps;
  const { lang, now, log } = deps;
  const open = new Map<string, TicketRecord>();

  function close(ticket: TicketRecord) {
    ticket.isDone = true;
    if (open.get(ticket.send.commandId) === ticket) open.delete(ticket.send.commandId);
    announceChange();
  }

  function persistSlot(ticket: TicketRecord, content: SlotContent): boolean {
    if (!INSTANCE_ID_PATTERN.test(ticket.send.instanceId)) return false; // the ledger would no longer load
    const ledger = store.get();
    const slot = addSlot(ledger, ticket.send, content, now());
    pruneLedger(ledger, now());
    if (!store.save()) {
      removeSlot(ledger, slot, now());
      log.error('slot kirim tidak tersimpan', { commandId: ticket.send.commandId });
      return false;
    }
    ticket.slot = slot;
    announceChange();
    return true;
  }

  function commit(ticket: TicketRecord, sent: SentMessage) {
    if (ticket.isDone) return;
    const { commandId, instanceId } = ticket.send;
    if (ticket.slot) {
      const { entry } = ticket.slot;
      entry.at = Math.max(entry.at, now());
      if (!store.save()) log.warn('waktu selesai kirim tidak tersimpan; slot tetap dihitung', { commandId });
    } else persistSlot(ticket, contentOf(sent));

    if (ticket.slot?.entry.newContact || sent.newContact) pauses.noteValidNumber(instanceId);
    onCommitted(instanceId);
    close(ticket);
  }

  function release(ticket: TicketRecord) {
    if (ticket.isDone) return;
    if (ticket.slot) {
      removeSlot(store.get(), ticket.slot, now());
      if (!store.save()) {
        countSlot(store.get(), ticket.slot);
        log.warn('pelepasan slot tidak tersimpan; slot tetap dihitung', { commandId: ticket.send.commandId });
      }
    }
    close(ticket);
  }

  function createExec(ticket: TicketRecord): SendGuardExec {
    const { send, policy } = ticket;
    const isWhatsApp = sendGuardFamily(send.serviceType) === 'whatsapp';
    const facts = () => ({ ledger: store.get(), send, policy, now: now(), lang: lang() });
    const alreadyDone = () => reject(lang(), 'rate_limited', 'claim', 'rej.ticket_done');
    const pace = isWhatsApp ? policy : WHATSAPP_POLICY_DEFAULTS;

    const exec: SendGuardExec = {
      newContact: () => (isWhatsApp ? checkNewContact(facts(), allowsNewContacts(send.instanceId)) : null),
      checkChat(chat, text) {
        if (ticket.isDone) return alreadyDone();
        return isWhatsApp ? checkChat(facts(), chat, text) : null;
      },
      claim(chat, text, newContact) {
        if (ticket.isDone) return alreadyDone();
        if (ticket.slot) return null;
        onChatSeen(send.instanceId, chat.refs);
        const rejection = checkPre(send) ?? (newContact ? exec.newContact() : null) ?? exec.checkChat(chat, text);
        if (rejection || persistSlot(ticket, { chat, text, newContact })) return rejection;
        return reject(lang(), 'rate_limited', 'claim', 'rej.ledger_write');
      },
      mayGoOn: () => checkStanding(send),
      typing: () => ({
        cpsMin: pace.typing_cps_min,
        cpsMax: pace.typing_cps_max,
        maxMs: pace.typing_max_s * 1_000 * delayScale,
        scale: delayScale,
      }),
      restricted: (reason) => pauses.restrict(send.instanceId, reason),
      newContactMissing: () => pauses.noteInvalidNumber(send.instanceId),
    };
    return Object.freeze(exec);
  }

  return Object.freeze({
    issue(send: Send, policy: WhatsAppPolicy, pendingUntil: number): SendGuardTicket {
      const earlier = open.get(send.commandId);
      if (earlier && !earlier.slot) close(earlier);

      const ticket: TicketRecord = { send, policy, pendingAt: now(), pendingUntil, slot: null, isDone: false };
      open.set(send.commandId, ticket);

      return Object.freeze({
        kind: 'ticket',
        instanceId: send.instanceId,
        exec: createExec(ticket),
        commit: (sent: SentMessage) => commit(ticket, sent),
        release: () => release(ticket),
      });
    },

    /** The sends that have a ticket, and no slot yet. */
    pending: () =>
      [...open.values()].filter(({ slot }) => !slot).map(({ send, pendingAt }) => ({ ...send, at: pendingAt })),

    /** Ends the tickets that nobody has settled. Their slots stay. */
    expire() {
      for (const ticket of open.values()) {
        const endsAt = ticket.slot ? ticket.slot.entry.at + CLAIMED_TTL_MS : ticket.pendingUntil;
        if (now() > endsAt) close(ticket);
      }
    },
    closeAll: () => open.forEach(close),
  });
}
