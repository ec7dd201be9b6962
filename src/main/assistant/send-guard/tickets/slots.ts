// A slot is the ledger's record of one send. It is written before the message is typed, and can be taken back.
import { sendGuardFamily } from '../../../../shared/assistant/automation-policy';
import type { Send } from '../checks/pre-checks';
import { chatEntry, chatLastIn, latest, unansweredCount } from '../ledger/chat-history';
import { aliasDigests, hmacDigest, textDigest } from '../ledger/digests';
import type { LedgerChat, LedgerSend, SendGuardLedger } from '../ledger/ledger';
import { clampAt } from '../ledger/send-windows';
import type { SendChatEvidence } from '../send-ticket';

export type SlotContent = { readonly chat: SendChatEvidence; readonly text: string; readonly newContact: boolean };

export type Slot = {
  readonly instanceId: string;
  /** The very record that lies in the ledger. */
  readonly entry: LedgerSend;
  /** The chat's records as they were, by digest. */
  readonly before: ReadonlyMap<string, LedgerChat>;
  readonly newContactAt: number | null;
};

function append<Item>(table: Record<string, Item[]>, id: string, item: Item) {
  table[id] = [...(table[id] ?? []), item];
}

function removeLast<Item>(table: Record<string, Item[]>, id: string, item: Item) {
  const items = table[id] ?? [];
  const index = items.lastIndexOf(item);
  if (index >= 0) items.splice(index, 1);
  if (items.length === 0) delete table[id];
}

/** Lets the slot count in the limits. */
export function countSlot(ledger: SendGuardLedger, { instanceId, entry, newContactAt }: Slot): void {
  append(ledger.sends, instanceId, entry);
  if (newContactAt !== null) append(ledger.newContacts, instanceId, newContactAt);
}

export function addSlot(ledger: SendGuardLedger, send: Send, content: SlotContent, now: number): Slot {
  const { commandId, instanceId, serviceType, origin } = send;
  const isWhatsApp = sendGuardFamily(serviceType) === 'whatsapp';
  const newContact = isWhatsApp && content.newContact;
  const digests = aliasDigests(ledger.key, content.chat.refs);

  const before = new Map<string, LedgerChat>();
  if (isWhatsApp) {
    const lastIn = chatLastIn(ledger, { instanceId, digests }, content.chat, now);
    const outSinceIn = unansweredCount(ledger, { instanceId, digests }, lastIn, now) + 1;
    for (const digest of digests) {
      const chat = chatEntry(ledger, instanceId, digest);
      before.set(digest, { ...chat });
      Object.assign(chat, { lastIn: latest([chat.lastIn, lastIn]), lastOut: now, outSinceIn });
    }
  }

  // Without a chat it still counts in every window, under a digest that matches no chat.
  const chat = digests[0] ?? hmacDigest(ledger.key, `chat:?${commandId}`);
  const entry = { at: now, origin, chat, text: textDigest(ledger.key, content.text), newContact };
  const slot = { instanceId, entry, before, newContactAt: newContact ? now : null };
  countSlot(ledger, slot);
  return slot;
}

/** What was learnt about incoming messages in the meantime stays. */
export function removeSlot(ledger: SendGuardLedger, { instanceId, entry, before, newContactAt }: Slot, now: number) {
  removeLast(ledger.sends, instanceId, entry);
  if (newContactAt !== null) removeLast(ledger.newContacts, instanceId, newContactAt);

  const chats = ledger.chats[instanceId] ?? {};
  for (const [digest, { lastOut, ...earlier }] of before) {
    const current = chats[digest];
    if (!current) continue;
    const lastIn = latest([current.lastIn, earlier.lastIn]);
    const isAnswered = current.lastIn !== null && clampAt(current.lastIn, now) >= entry.at;
    if (lastIn === null && lastOut === null) delete chats[digest];
    else chats[digest] = { lastIn, lastOut, outSinceIn: isAnswered ? 0 : earlier.outSinceIn };
  }
}
