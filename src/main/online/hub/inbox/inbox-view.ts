// One state of a chat list: as the observer last saw it, or as the hub holds it.
import type { InboxObservation, InboxRow, InboxUnit } from '../../../../shared/assistant/inbox-observation';
import { clipChars, multiLine, printableLabel } from '../../../../shared/base/clean-text';
import {
  INBOX_CHAT_ID_PATTERN,
  INBOX_LIMITS,
  type InboxChat,
  type InboxDesktopReason,
} from '../../../../shared/online/hub-frames';
import { clampUnread } from '../../../../shared/services/title-unread';

export type InboxView = {
  /** Why there is no list; null when there is one. */
  readonly reason: InboxDesktopReason | null;
  readonly unread: number | null;
  readonly unit: InboxUnit;
  readonly complete: boolean;
  /** In the list's order. */
  readonly rows: readonly InboxChat[];
  /** When it was seen, on this computer's clock. */
  readonly at: number;
};

export const idsOf = (rows: readonly InboxChat[]) => rows.map(({ id }) => id);
export const rowsById = (rows: readonly InboxChat[]) => new Map(rows.map((row) => [row.id, row]));

export const unavailableView = (reason: InboxDesktopReason, at: number): InboxView => ({
  reason,
  unread: null,
  unit: 'unknown',
  complete: false,
  rows: [],
  at,
});

export const viewScalarsEqual = (a: InboxView, b: InboxView) =>
  a.reason === b.reason && a.unread === b.unread && a.unit === b.unit && a.complete === b.complete;

export const rowEqual = (a: InboxChat, b: InboxChat | undefined) =>
  b !== undefined &&
  a.chat === b.chat &&
  a.unread === b.unread &&
  a.preview === b.preview &&
  a.time === b.time &&
  !a.mine === !b.mine &&
  !a.muted === !b.muted;

/** One row that breaks the hub's rules would cost the whole frame. Null when it cannot be mended. */
export function cleanInboxRow({ id, chat, unread, preview, time, mine, muted }: InboxRow): InboxChat | null {
  const name = printableLabel(chat, INBOX_LIMITS.chatMaxChars);
  if (name === '' || !INBOX_CHAT_ID_PATTERN.test(id)) return null;
  return {
    id,
    chat: name,
    unread: clampUnread(unread),
    preview: preview === null ? null : clipChars(multiLine(preview), INBOX_LIMITS.previewMaxChars),
    time: printableLabel(time, INBOX_LIMITS.timeMaxChars) || null,
    mine,
    muted,
  };
}

/** The order that the hub works out too: those of `order`, then those of `extraIds`, then the rest by their ids. */
export const cleanInboxOrder = (
  order: readonly string[],
  rows: ReadonlyMap<string, unknown>,
  extraIds: readonly string[],
) => [...new Set([...order, ...extraIds, ...[...rows.keys()].sort()])].filter((id) => rows.has(id));

/** Null for a delta that has no list to change. */
export function applyObservation(view: InboxView | null, observation: InboxObservation): InboxView | null {
  const { reason, unreadUnit: unit, complete, at } = observation;
  const unread = observation.unread === null ? null : clampUnread(observation.unread);
  if (reason !== null) return { reason, unread, unit, complete: false, rows: [], at };

  const isDelta = observation.kind === 'delta';
  if (isDelta && view?.reason !== null) return null;
  const before = isDelta && view ? view.rows : [];
  const fresh = observation.chats.slice(0, 2 * INBOX_LIMITS.maxChats).flatMap((row) => cleanInboxRow(row) ?? []);
  const byId = rowsById([...before, ...fresh.toReversed()]); // of two rows with one id the first counts
  if (isDelta) for (const id of observation.removed) byId.delete(id);

  const order = cleanInboxOrder((isDelta && observation.order) || idsOf(before), byId, idsOf(fresh));
  const rows = order.slice(0, INBOX_LIMITS.maxChats).map((id) => byId.get(id)!);
  return { reason, unread, unit, complete: complete && rows.length === order.length, rows, at };
}
