// What the ledger knows of one chat: when somebody last wrote in it, and what was sent to it since.
import { SEND_GUARD_LIMITS, SEND_GUARD_WINDOWS_MS } from '../../../../shared/assistant/automation-policy';
import type { SendChatEvidence } from '../send-ticket';
import type { LedgerChat, SendGuardLedger } from './ledger';
import { clampAt } from './send-windows';

/** A chat of a service, by the digests of all its names. */
export type LedgerChatRef = { readonly instanceId: string; readonly digests: readonly string[] };

export function latest(times: ReadonlyArray<number | null | undefined>): number | null {
  const known = times.filter((time) => typeof time === 'number');
  return known.length > 0 ? Math.max(...known) : null;
}

/** A time from a page, in the form that the ledger can store. */
const toLedgerTime = (at: number | null, now: number) =>
  at !== null && Number.isFinite(at) ? Math.max(0, clampAt(Math.floor(at), now)) : null;

const recordsOf = (ledger: SendGuardLedger, { instanceId, digests }: LedgerChatRef) =>
  digests.flatMap((digest) => ledger.chats[instanceId]?.[digest] ?? []);
const sendsTo = (ledger: SendGuardLedger, { instanceId, digests }: LedgerChatRef) =>
  (ledger.sends[instanceId] ?? []).filter(({ chat }) => digests.includes(chat));

/** The live record; made when it is missing. */
export function chatEntry(ledger: SendGuardLedger, instanceId: string, digest: string): LedgerChat {
  ledger.chats[instanceId] ??= {};
  ledger.chats[instanceId][digest] ??= { lastIn: null, lastOut: null, outSinceIn: 0 };
  return ledger.chats[instanceId][digest];
}

export function noteIncoming(ledger: SendGuardLedger, instanceId: string, digest: string, at: number, now: number) {
  const when = toLedgerTime(at, now);
  if (when === null) return;
  const chat = chatEntry(ledger, instanceId, digest);
  chat.lastIn = latest([chat.lastIn, when]);
  if (when >= (chat.lastOut ?? 0)) chat.outSinceIn = 0;
}

const ledgerLastIn = (ledger: SendGuardLedger, chat: LedgerChatRef, now: number) =>
  toLedgerTime(latest(recordsOf(ledger, chat).map(({ lastIn }) => lastIn)), now);

function ledgerLastOut(ledger: SendGuardLedger, chat: LedgerChatRef, now: number) {
  const times = [
    ...recordsOf(ledger, chat).map(({ lastOut }) => lastOut),
    ...sendsTo(ledger, chat).map(({ at }) => at),
  ];
  return toLedgerTime(latest(times), now);
}

/** The newest incoming message that the ledger or the page proves. */
export function chatLastIn(ledger: SendGuardLedger, chat: LedgerChatRef, page: SendChatEvidence, now: number) {
  // Bubbles only show their minute, but one below our last message is newer than that message.
  const lastOut = page.domInAfterOut ? ledgerLastOut(ledger, chat, now) : null;
  const afterLastOut = lastOut === null ? null : clampAt(lastOut + 1, now);
  return latest([ledgerLastIn(ledger, chat, now), toLedgerTime(page.domLastIn, now), afterLastOut]);
}

export function unansweredCount(ledger: SendGuardLedger, chat: LedgerChatRef, lastIn: number | null, now: number) {
  const isUnanswered = (at: number | null) => at !== null && (lastIn === null || clampAt(at, now) > lastIn);
  const listed = sendsTo(ledger, chat).filter(({ at }) => isUnanswered(at)).length;
  if (lastIn !== null && now - lastIn < SEND_GUARD_LIMITS.sendsRetentionMs) return listed;
  // The list of sends no longer reaches back so far; the chat's own counter does.
  const counters = recordsOf(ledger, chat).filter(({ lastOut }) => isUnanswered(lastOut));
  return Math.max(listed, ...counters.map(({ outSinceIn }) => outSinceIn));
}

/** How many other chats got this text within a day. */
export function duplicateTextChats(ledger: SendGuardLedger, to: LedgerChatRef, textDigest: string, now: number) {
  const copies = (ledger.sends[to.instanceId] ?? []).filter(
    ({ at, chat, text }) => text === textDigest && at > now - SEND_GUARD_WINDOWS_MS.day && !to.digests.includes(chat),
  );
  return new Set(copies.map(({ chat }) => chat)).size;
}
